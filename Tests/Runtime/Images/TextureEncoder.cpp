#include "Tests/Runtime/Images/TextureEncoder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

namespace Nuvak {
inline namespace Tests {

namespace {

/// Red, green, blue and alpha from 0 to 255.
using Color = std::array<float, 4>;

Color ColorAt(const ImageView& picture, int x, int y) {
    const uint8_t* pixel = picture.Row(std::clamp(y, 0, picture.height - 1)) + std::clamp(x, 0, picture.width - 1) * 4;
    return {static_cast<float>(pixel[0]), static_cast<float>(pixel[1]), static_cast<float>(pixel[2]),
            static_cast<float>(pixel[3])};
}

Color Mix(const Color& a, const Color& b, float weightOfB) {
    Color mixed;
    for (int i = 0; i < 4; ++i) mixed[i] = a[i] + (b[i] - a[i]) * weightOfB;
    return mixed;
}

Color Brighten(Color color, float by) {
    for (int i = 0; i < 3; ++i) color[i] = std::clamp(color[i] + by, 0.0f, 255.0f);
    return color;
}

float Brightness(const Color& color) { return (color[0] + color[1] + color[2]) / 3; }

float Distance(const Color& a, const Color& b) { return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]); }

uint32_t Quantize(float channel, int bits) {
    const auto highest = static_cast<float>((1 << bits) - 1);
    return static_cast<uint32_t>(std::lround(std::clamp(channel, 0.0f, 255.0f) / 255 * highest));
}
float Dequantize(uint32_t channel, int bits) {
    return static_cast<float>(channel) * 255 / static_cast<float>((1 << bits) - 1);
}

/// The index of the candidate that is closest by `distance`.
template <class Candidates, class Distance> uint64_t ClosestOf(const Candidates& candidates, Distance distance) {
    return std::ranges::min_element(candidates, {}, distance) - candidates.begin();
}

using Block = std::array<Color, 16>;

void Append(std::vector<uint8_t>& bytes, uint64_t value, int count) {
    for (int i = 0; i < count; ++i) bytes.push_back(static_cast<uint8_t>(value >> (8 * i)));
}

void AppendDXTColors(std::vector<uint8_t>& bytes, const Block& block) {
    const auto [darkest, brightest] = std::ranges::minmax_element(block, {}, Brightness);
    const auto pack = [](const Color& color) {
        return Quantize(color[0], 5) << 11 | Quantize(color[1], 6) << 5 | Quantize(color[2], 5);
    };
    const auto unpack = [](uint32_t color) {
        return Color{Dequantize(color >> 11, 5), Dequantize(color >> 5 & 63, 6), Dequantize(color & 31, 5)};
    };
    const uint32_t first = std::max(pack(*darkest), pack(*brightest));
    const uint32_t second = std::min(pack(*darkest), pack(*brightest));
    Append(bytes, first, 2);
    Append(bytes, second, 2);
    std::array<Color, 4> palette = {unpack(first), unpack(second)};
    palette[2] = Mix(palette[0], palette[1], 1.0f / 3);
    palette[3] = Mix(palette[0], palette[1], 2.0f / 3);
    uint64_t indices = 0;
    for (int i = 0; i < 16 && first != second; ++i)
        indices |= ClosestOf(palette, [&](const Color& color) { return Distance(color, block[i]); }) << (2 * i);
    Append(bytes, indices, 4);
}

void AppendDXT3Alpha(std::vector<uint8_t>& bytes, const Block& block) {
    uint64_t alphas = 0;
    for (int i = 0; i < 16; ++i) alphas |= static_cast<uint64_t>(Quantize(block[i][3], 4)) << (4 * i);
    Append(bytes, alphas, 8);
}

void AppendDXT5Alpha(std::vector<uint8_t>& bytes, const Block& block) {
    const auto alphaOf = [](const Color& color) { return color[3]; };
    const auto [lowest, highest] = std::ranges::minmax(block, {}, alphaOf);
    std::array<float, 8> palette = {highest[3], lowest[3]};
    for (int i = 1; i < 7; ++i) palette[i + 1] = std::lerp(highest[3], lowest[3], static_cast<float>(i) / 7);
    uint64_t indices = 0;
    for (int i = 0; i < 16 && highest[3] > lowest[3]; ++i)
        indices |= ClosestOf(palette, [&](float alpha) { return std::abs(alpha - block[i][3]); }) << (3 * i);
    Append(bytes, static_cast<uint64_t>(highest[3]) | static_cast<uint64_t>(lowest[3]) << 8 | indices << 16, 8);
}

/// Halves lie above each other in every second block, and share their high bits where the colours allow it.
void AppendETC1(std::vector<uint8_t>& bytes, const Block& block, bool above) {
    constexpr std::array<std::array<float, 2>, 8> kSteps = {
        {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}}};
    std::array<Color, 2> averages = {};
    const auto halfOf = [&](int i) { return (above ? i / 4 : i % 4) / 2; };
    for (int i = 0; i < 16; ++i)
        for (int channel = 0; channel < 3; ++channel) averages[halfOf(i)][channel] += block[i][channel] / 8;

    const auto difference = [&](int channel) {
        return static_cast<int>(Quantize(averages[1][channel], 5)) -
               static_cast<int>(Quantize(averages[0][channel], 5));
    };
    const bool differential = std::ranges::all_of(
        std::array{0, 1, 2}, [&](int channel) { return difference(channel) >= -4 && difference(channel) <= 3; });
    const int bits = differential ? 5 : 4;

    uint64_t code = static_cast<uint64_t>(differential) << 33 | static_cast<uint64_t>(above) << 32;
    std::array<Color, 2> bases = {};
    for (int channel = 0; channel < 3; ++channel) {
        const uint32_t first = Quantize(averages[0][channel], bits), second = Quantize(averages[1][channel], bits);
        const uint64_t byte = differential ? first << 3 | (difference(channel) & 7) : first << 4 | second;
        code |= byte << (56 - 8 * channel);
        bases[0][channel] = Dequantize(first, bits);
        bases[1][channel] = Dequantize(second, bits);
    }

    for (int half = 0; half < 2; ++half) {
        float lowestError = std::numeric_limits<float>::max();
        uint64_t bestCode = 0;
        for (uint64_t table = 0; table < 8; ++table) {
            const auto [small, large] = kSteps[table];
            uint64_t tableCode = table << (half == 0 ? 37 : 34);
            float error = 0;
            for (int i = 0; i < 16; ++i) {
                if (halfOf(i) != half) continue;
                const auto distance = [&](float step) { return Distance(Brighten(bases[half], step), block[i]); };
                const std::array steps = {small, large, -small, -large};
                const uint64_t index = ClosestOf(steps, distance);
                error += distance(steps[index]);
                const int place = i % 4 * 4 + i / 4;
                tableCode |= (index & 1) << place | (index >> 1) << (16 + place);
            }
            if (error < lowestError) {
                lowestError = error;
                bestCode = tableCode;
            }
        }
        code |= bestCode;
    }
    for (int i = 7; i >= 0; --i) bytes.push_back(static_cast<uint8_t>(code >> (8 * i)));
}

std::vector<uint8_t> EncodeBlocks(const ImageView& picture, TextureFormat format) {
    std::vector<uint8_t> bytes;
    for (int y = 0; y < picture.height; y += 4)
        for (int x = 0; x < picture.width; x += 4) {
            Block block;
            for (int i = 0; i < 16; ++i) block[i] = ColorAt(picture, x + i % 4, y + i / 4);
            if (format == TextureFormat::ETC_RGB4) {
                AppendETC1(bytes, block, (x + y) % 8 == 0);
                continue;
            }
            if (format == TextureFormat::DXT3) AppendDXT3Alpha(bytes, block);
            if (format == TextureFormat::DXT5) AppendDXT5Alpha(bytes, block);
            AppendDXTColors(bytes, block);
        }
    return bytes;
}

/// The two colours of a block are the darkest and the brightest of its pixels.
class PVRTCEncoder {
public:
    PVRTCEncoder(const ImageView& picture, int blockWidth)
        : m_Picture(picture), m_BlockWidth(blockWidth), m_Columns(std::max(picture.width / blockWidth, 2)),
          m_Rows(std::max(picture.height / 4, 2)) {
        for (int row = 0; row < m_Rows; ++row)
            for (int column = 0; column < m_Columns; ++column) {
                std::vector<Color> block;
                for (int i = 0; i < 4 * blockWidth; ++i)
                    block.push_back(ColorAt(picture, column * blockWidth + i % blockWidth, row * 4 + i / blockWidth));
                const auto [darkest, brightest] = std::ranges::minmax(block, {}, Brightness);
                m_Colors.push_back({darkest, brightest});
            }
    }

    std::vector<uint8_t> Encode() const {
        std::vector<uint8_t> bytes(m_Colors.size() * 8);
        for (int row = 0; row < m_Rows; ++row)
            for (int column = 0; column < m_Columns; ++column) {
                const auto& [dark, bright] = ColorsOf(column, row);
                // 0: every pixel has a weight. Others: every second one, and the rest follow their neighbours.
                const int kind = m_BlockWidth == 8 ? (column + row) % 4 : 0;
                std::vector<uint8_t> block;
                Append(block, m_BlockWidth == 8 ? PackWeights2(column, row, kind) : PackWeights4(column, row), 4);
                Append(block, (PackColor(dark) & ~1u) | (kind != 0), 2);
                Append(block, PackColor(bright), 2);
                std::ranges::copy(block, bytes.begin() + Index(column, row) * 8);
            }
        return bytes;
    }

private:
    using ColorPair = std::array<Color, 2>;

    const ColorPair& ColorsOf(int column, int row) const {
        return m_Colors[(row + m_Rows) % m_Rows * m_Columns + (column + m_Columns) % m_Columns];
    }

    static uint32_t PackColor(const Color& color) {
        const auto channel = [&](int i, int bits) { return Quantize(color[i], bits); };
        if (color[3] > 240) return 0x8000 | channel(0, 5) << 10 | channel(1, 5) << 5 | channel(2, 5);
        return channel(3, 3) << 12 | channel(0, 4) << 8 | channel(1, 4) << 4 | channel(2, 4);
    }

    /// Of four weights, the one that fits a pixel best between the colours that the blocks around it make there.
    uint64_t Weight(int x, int y) const {
        const float column = static_cast<float>(x) / static_cast<float>(m_BlockWidth) - 0.5f;
        const float row = static_cast<float>(y) / 4 - 0.5f;
        const int left = static_cast<int>(std::floor(column)), below = static_cast<int>(std::floor(row));
        const float right = column - static_cast<float>(left), above = row - static_cast<float>(below);
        const auto colorHere = [&](int which) {
            return Mix(Mix(ColorsOf(left, below)[which], ColorsOf(left + 1, below)[which], right),
                       Mix(ColorsOf(left, below + 1)[which], ColorsOf(left + 1, below + 1)[which], right), above);
        };
        return ClosestOf(std::array{0.0f, 3 / 8.0f, 5 / 8.0f, 1.0f}, [&](float weight) {
            return Distance(Mix(colorHere(0), colorHere(1), weight), ColorAt(m_Picture, x, y));
        });
    }

    uint64_t PackWeights4(int column, int row) const {
        uint64_t weights = 0;
        for (int i = 0; i < 16; ++i) weights |= Weight(column * 4 + i % 4, row * 4 + i / 4) << (2 * i);
        return weights;
    }

    uint64_t PackWeights2(int column, int row, int kind) const {
        uint64_t weights = 0;
        int bits = 0;
        for (int i = 0; i < 32; ++i) {
            const uint64_t weight = Weight(column * 8 + i % 8, row * 4 + i / 8);
            if (kind == 0)
                weights |= (weight >> 1) << i;
            else if ((i % 8 + i / 8) % 2 == 0)
                weights |= weight << std::exchange(bits, bits + 2);
        }
        // The lower bits of two weights say which neighbours the others follow: all, those beside or above and below.
        if (kind == 1) weights &= ~uint64_t(1);
        if (kind == 2) weights = (weights | 1) & ~(uint64_t(1) << 20);
        if (kind == 3) weights |= 1 | uint64_t(1) << 20;
        return weights;
    }

    size_t Index(int column, int row) const {
        size_t index = 0;
        int place = 0;
        for (int bit = 0; 1 << bit < std::max(m_Columns, m_Rows); ++bit) {
            if (1 << bit < m_Rows) index |= static_cast<size_t>(row >> bit & 1) << place++;
            if (1 << bit < m_Columns) index |= static_cast<size_t>(column >> bit & 1) << place++;
        }
        return index;
    }

    const ImageView& m_Picture;
    int m_BlockWidth, m_Columns, m_Rows;
    std::vector<ColorPair> m_Colors;
};

} // namespace

Image MakeTestPicture(int width, int height) {
    Image picture(width, height, TextureFormat::RGBA32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const auto wave = [](int place, int side, float start) {
                return std::cos(2 * std::numbers::pi_v<float> *
                                (static_cast<float>(place) / static_cast<float>(side) - start));
            };
            const float light = 0.5f + 0.3f * wave(x, width, 0.2f) + 0.2f * wave(y, height, 0.65f);
            uint8_t* pixel = picture.Row(y) + x * 4;
            pixel[0] = static_cast<uint8_t>(110 + 130 * light);
            pixel[1] = static_cast<uint8_t>(60 + 120 * light);
            pixel[2] = static_cast<uint8_t>(20 + 100 * light);
            pixel[3] = static_cast<uint8_t>(120 + 130 * light);
        }
    return picture;
}

std::vector<uint8_t> EncodeTexture(const ImageView& picture, TextureFormat format) {
    using enum TextureFormat;
    switch (format) {
    case DXT1:
    case DXT3:
    case DXT5:
    case ETC_RGB4: return EncodeBlocks(picture, format);
    case PVRTC_RGB2:
    case PVRTC_RGBA2: return PVRTCEncoder(picture, 8).Encode();
    case PVRTC_RGB4:
    case PVRTC_RGBA4: return PVRTCEncoder(picture, 4).Encode();
    default: break;
    }
    std::vector<uint8_t> bytes(CalculateImageSize(picture.width, picture.height, format));
    ImageView(picture.width, picture.height, format, bytes.data()).BlitFrom(picture);
    return bytes;
}

} // namespace Tests
} // namespace Nuvak
