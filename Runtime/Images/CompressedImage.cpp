// Each decoder fills a whole block, or for PVRTC a rectangle between the centres of four blocks, in a small array, of
// which the pixels inside the picture are copied out. So sides need not be multiples of the block's.

#include "Runtime/Images/CompressedImage.h"

#include "Runtime/Images/Image.h"
#include "Runtime/Math/Color.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace Nuvak {

namespace {

/// 4 x 4 pixels, row by row.
using Block = std::array<ColorRGBA32, 16>;

uint64_t LoadLittleEndian(const uint8_t* from, int bytes) {
    uint64_t value = 0;
    for (int i = bytes - 1; i >= 0; --i) value = value << 8 | from[i];
    return value;
}

uint64_t LoadBigEndian(const uint8_t* from) { return __builtin_bswap64(LoadLittleEndian(from, 8)); }

uint8_t Expand5Bits(uint32_t value) { return static_cast<uint8_t>(value << 3 | value >> 2); }
uint8_t Expand6Bits(uint32_t value) { return static_cast<uint8_t>(value << 2 | value >> 4); }

ColorRGBA32 ColorFrom565(uint32_t color) {
    return {Expand5Bits(color >> 11), Expand6Bits(color >> 5 & 0x3F), Expand5Bits(color & 0x1F)};
}

/// The colour at `a` of `total` parts from the first to the second.
ColorRGBA32 Between(const ColorRGBA32& first, const ColorRGBA32& second, int a, int total) {
    const auto channel = [&](int x, int y) { return static_cast<uint8_t>((x * (total - a) + y * a) / total); };
    return {channel(first.r, second.r), channel(first.g, second.g), channel(first.b, second.b)};
}

/// The colours of all DXT formats: two end points and a 2-bit index a pixel. Only DXT1 has blocks with a middle colour
/// and black, which are those whose end points stand in ascending order.
void DecodeDXTColors(const uint8_t* data, bool isDXT1, Block& block) {
    const auto first = static_cast<uint32_t>(LoadLittleEndian(data, 2));
    const auto second = static_cast<uint32_t>(LoadLittleEndian(data + 2, 2));
    std::array<ColorRGBA32, 4> palette = {ColorFrom565(first), ColorFrom565(second)};
    if (isDXT1 && first <= second) {
        palette[2] = Between(palette[0], palette[1], 1, 2);
        palette[3] = {0, 0, 0};
    } else {
        palette[2] = Between(palette[0], palette[1], 1, 3);
        palette[3] = Between(palette[0], palette[1], 2, 3);
    }
    uint64_t indices = LoadLittleEndian(data + 4, 4);
    for (ColorRGBA32& pixel : block) {
        pixel = palette[indices & 3];
        indices >>= 2;
    }
}

void DecodeDXT1(const uint8_t* data, Block& block) { DecodeDXTColors(data, true, block); }

/// Four bits of alpha a pixel before the colours.
void DecodeDXT3(const uint8_t* data, Block& block) {
    DecodeDXTColors(data + 8, false, block);
    uint64_t alphas = LoadLittleEndian(data, 8);
    for (ColorRGBA32& pixel : block) {
        pixel.a = static_cast<uint8_t>((alphas & 15) * 17);
        alphas >>= 4;
    }
}

/// Two alphas and a 3-bit index a pixel before the colours. Alphas in ascending order leave room for 0 and 255.
void DecodeDXT5(const uint8_t* data, Block& block) {
    DecodeDXTColors(data + 8, false, block);
    const int first = data[0], second = data[1];
    std::array<uint8_t, 8> palette = {data[0], data[1]};
    const int steps = first > second ? 7 : 5;
    for (int i = 1; i < steps; ++i) palette[i + 1] = static_cast<uint8_t>((first * (steps - i) + second * i) / steps);
    if (first <= second) palette[7] = 255;
    uint64_t indices = LoadLittleEndian(data + 2, 6);
    for (ColorRGBA32& pixel : block) {
        pixel.a = palette[indices & 7];
        indices >>= 3;
    }
}

/// Two halves, each with a colour and a row of brightness steps from which every pixel picks one.
void DecodeETC1(const uint8_t* data, Block& block) {
    static constexpr int kSteps[8][2] = {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}};
    const uint64_t bits = LoadBigEndian(data);
    const bool differential = bits >> 33 & 1;
    const bool halvesLieAboveEachOther = bits >> 32 & 1;

    std::array<std::array<int, 3>, 2> colors;
    for (int channel = 0; channel < 3; ++channel) {
        const auto byte = static_cast<uint32_t>(bits >> (56 - 8 * channel) & 0xFF);
        if (differential) {
            const int delta = static_cast<int>((byte & 7) ^ 4) - 4;
            colors[0][channel] = Expand5Bits(byte >> 3);
            colors[1][channel] = Expand5Bits((static_cast<int>(byte >> 3) + delta) & 0x1F);
        } else {
            colors[0][channel] = static_cast<int>(byte >> 4) * 17;
            colors[1][channel] = static_cast<int>(byte & 15) * 17;
        }
    }

    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x) {
            const int half = (halvesLieAboveEachOther ? y : x) / 2;
            const int* steps = kSteps[bits >> (half == 0 ? 37 : 34) & 7];
            const int index = x * 4 + y;
            const int step = steps[bits >> index & 1];
            const int change = bits >> (16 + index) & 1 ? -step : step;
            const auto channel = [&](int i) {
                return static_cast<uint8_t>(std::clamp(colors[half][i] + change, 0, 255));
            };
            block[y * 4 + x] = {channel(0), channel(1), channel(2)};
        }
}

void DecodeBlocks(int width, int height, const uint8_t* data, int blockBytes, void (*decode)(const uint8_t*, Block&),
                  const ImageView& destination) {
    Block block;
    for (int y = 0; y < height; y += 4)
        for (int x = 0; x < width; x += 4) {
            decode(data, block);
            data += blockBytes;
            for (int row = 0; row < std::min(4, height - y); ++row)
                std::memcpy(destination.Row(y + row) + x * 4, &block[row * 4], std::min(4, width - x) * 4);
        }
}

// PVRTC keeps two colours a block. They belong to the block's centre, and a pixel mixes those of the four centres
// around it; then its own weight mixes the two results. So the unit of decoding is the rectangle between four centres.
// The picture repeats: its last blocks are neighbours of the first. Blocks are 4 pixels high, and 4 or 8 wide.

/// A pixel's weight of the second colour goes from 0 to 8, and may have this mark.
constexpr uint8_t kTransparent = 0x80;

struct PVRTCBlock {
    /// Which neighbours lend a weight to the pixels without one. Those with one lie like the black fields of a
    /// chessboard.
    enum Neighbours { None, All, LeftAndRight, BelowAndAbove };

    std::array<int, 8> colors; // red, green, blue of 5 bits and alpha of 4, of both
    std::array<uint8_t, 32> weights;
    Neighbours neighbours = None;
};

/// The first colour lends its lowest bit to the mode of the block, and has one bit less of blue.
void UnpackPVRTCColor(uint32_t bits, bool isFirst, int* color) {
    const auto widen = [](uint32_t value, int by) { return static_cast<int>(value | value >> by); };
    if (bits & 0x8000) {
        color[0] = static_cast<int>(bits >> 10 & 0x1F);
        color[1] = static_cast<int>(bits >> 5 & 0x1F);
        color[2] = isFirst ? widen(bits & 0x1E, 4) : static_cast<int>(bits & 0x1F);
        color[3] = 15;
    } else {
        color[0] = widen(bits >> 7 & 0x1E, 4);
        color[1] = widen(bits >> 3 & 0x1E, 4);
        color[2] = isFirst ? widen(bits << 1 & 0x1C, 3) : widen(bits << 1 & 0x1E, 4);
        color[3] = static_cast<int>(bits >> 11 & 0xE);
    }
}

template <int Width> PVRTCBlock UnpackPVRTCBlock(const uint8_t* data) {
    static constexpr uint8_t kWeights[] = {0, 3, 5, 8}, kPunchThroughWeights[] = {0, 4, 4 | kTransparent, 8};
    auto bits = static_cast<uint32_t>(LoadLittleEndian(data, 4));
    const auto colors = static_cast<uint32_t>(LoadLittleEndian(data + 4, 4));
    const bool mode = colors & 1;

    PVRTCBlock block;
    UnpackPVRTCColor(colors & 0xFFFF, true, &block.colors[0]);
    UnpackPVRTCColor(colors >> 16, false, &block.colors[4]);
    if (Width == 4) {
        for (int i = 0; i < 16; ++i, bits >>= 2) block.weights[i] = (mode ? kPunchThroughWeights : kWeights)[bits & 3];
        return block;
    }
    if (!mode) {
        for (int i = 0; i < 32; ++i, bits >>= 1) block.weights[i] = bits & 1 ? 8 : 0;
        return block;
    }

    // The weights of the first and of the middle pixel give up their lower bit to name the neighbours.
    const auto repeatHigherBit = [&](int bit) { bits = (bits & ~(1u << bit)) | (bits >> 1 & 1u << bit); };
    block.neighbours = PVRTCBlock::All;
    if (bits & 1) {
        block.neighbours = bits >> 20 & 1 ? PVRTCBlock::BelowAndAbove : PVRTCBlock::LeftAndRight;
        repeatHigherBit(20);
    }
    repeatHigherBit(0);
    for (int y = 0; y < 4; ++y)
        for (int x = y & 1; x < 8; x += 2, bits >>= 2) block.weights[y * 8 + x] = kWeights[bits & 3];
    return block;
}

/// Four neighbours: the upper ones second, and of each pair the right one.
template <int Width> struct PVRTCNeighbours {
    PVRTCBlock blocks[2][2];

    const PVRTCBlock& BlockAt(int x, int y) const { return blocks[y / 4][x / Width]; }
    int OwnWeight(int x, int y) const { return BlockAt(x, y).weights[y % 4 * Width + x % Width]; }

    int Weight(int x, int y) const {
        const PVRTCBlock::Neighbours neighbours = BlockAt(x, y).neighbours;
        if (neighbours == PVRTCBlock::None || ((x ^ y) & 1) == 0) return OwnWeight(x, y);
        const int leftAndRight = OwnWeight(x - 1, y) + OwnWeight(x + 1, y);
        const int belowAndAbove = OwnWeight(x, y - 1) + OwnWeight(x, y + 1);
        if (neighbours == PVRTCBlock::LeftAndRight) return (leftAndRight + 1) / 2;
        if (neighbours == PVRTCBlock::BelowAndAbove) return (belowAndAbove + 1) / 2;
        return (leftAndRight + belowAndAbove + 2) / 4;
    }

    /// One row of the rectangle between the centres.
    void DecodeRow(int y, ColorRGBA32* pixels) const {
        std::array<int, 8> colors, steps;
        for (int i = 0; i < 8; ++i) {
            const int left = blocks[0][0].colors[i] * (4 - y) + blocks[1][0].colors[i] * y;
            const int right = blocks[0][1].colors[i] * (4 - y) + blocks[1][1].colors[i] * y;
            colors[i] = left * Width;
            steps[i] = right - left;
        }
        // The sums have 4 or 5 bits more than the colours.
        constexpr int kColorShift = Width == 4 ? 1 : 2, kAlphaShift = Width == 4 ? 0 : 1;
        const auto expandColor = [](int sum) { return (sum >> kColorShift) + (sum >> kColorShift >> 5); };
        const auto expandAlpha = [](int sum) { return (sum >> kAlphaShift) + (sum >> kAlphaShift >> 4); };
        for (int x = 0; x < Width; ++x) {
            const int weight = Weight(x + Width / 2, y + 2);
            const auto mix = [&](int first, int second) {
                return static_cast<uint8_t>((first * 8 + (weight & 15) * (second - first)) >> 3);
            };
            pixels[x] = {mix(expandColor(colors[0]), expandColor(colors[4])),
                         mix(expandColor(colors[1]), expandColor(colors[5])),
                         mix(expandColor(colors[2]), expandColor(colors[6])),
                         weight & kTransparent ? uint8_t(0) : mix(expandAlpha(colors[3]), expandAlpha(colors[7]))};
            for (int i = 0; i < 8; ++i) colors[i] += steps[i];
        }
    }
};

/// Blocks stand in the order of their interleaved coordinates; what the longer side has more comes on top.
size_t PVRTCBlockIndex(int column, int row, int columns, int rows) {
    const int shorter = std::min(columns, rows);
    size_t index = 0;
    int bits = 0;
    for (int bit = 1; bit < shorter; bit <<= 1) {
        index |= static_cast<size_t>((row & bit) != 0) << bits++;
        index |= static_cast<size_t>((column & bit) != 0) << bits++;
    }
    return index | static_cast<size_t>((rows >= columns ? row : column) / shorter) << bits;
}

template <int Width> void DecodePVRTC(int width, int height, const uint8_t* data, const ImageView& destination) {
    // The smallest pictures are the first pixels of one with two blocks on each side.
    const int columns = std::max(width / Width, 2), rows = std::max(height / 4, 2);
    const auto unpack = [&](int column, int row) {
        column %= columns;
        row %= rows;
        return UnpackPVRTCBlock<Width>(data + PVRTCBlockIndex(column, row, columns, rows) * 8);
    };

    PVRTCNeighbours<Width> neighbours;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            for (int i = 0; i < 2; ++i) {
                neighbours.blocks[i][0] = column == 0 ? unpack(0, row + i) : neighbours.blocks[i][1];
                neighbours.blocks[i][1] = unpack(column + 1, row + i);
            }
            for (int i = 0; i < 4; ++i) {
                const int y = (row * 4 + 2 + i) % (rows * 4);
                if (y >= height) continue;
                std::array<ColorRGBA32, Width> pixels;
                neighbours.DecodeRow(i, pixels.data());
                // Half of the pixels may lie at the other end of the row.
                for (int half = 0; half < 2; ++half) {
                    const int x = (column * Width + Width / 2 * (half + 1)) % (columns * Width);
                    const int count = std::min(Width / 2, width - x);
                    if (count > 0) std::memcpy(destination.Row(y) + x * 4, &pixels[Width / 2 * half], count * 4);
                }
            }
        }
}

/// Grey stands for pictures that nothing here can decode.
bool Refuse(int width, int height, const ImageView& destination) {
    destination.ClipImage(0, 0, width, height).ClearImage(0xFF808080);
    return false;
}

} // namespace

bool DecompressNativeTextureFormat(TextureFormat format, int width, int height, std::span<const uint8_t> source,
                                   const ImageView& destination) {
    using enum TextureFormat;
    if (source.size() < CalculateImageSize(width, height, format)) return Refuse(width, height, destination);
    const uint8_t* data = source.data();
    const int blockBytes = GetBlockLayout(format).bytes;
    const bool sidesArePowersOfTwo =
        std::has_single_bit(static_cast<unsigned>(width)) && std::has_single_bit(static_cast<unsigned>(height));
    switch (format) {
    case DXT1: DecodeBlocks(width, height, data, blockBytes, DecodeDXT1, destination); return true;
    case DXT3: DecodeBlocks(width, height, data, blockBytes, DecodeDXT3, destination); return true;
    case DXT5: DecodeBlocks(width, height, data, blockBytes, DecodeDXT5, destination); return true;
    case ETC_RGB4: DecodeBlocks(width, height, data, blockBytes, DecodeETC1, destination); return true;
    case PVRTC_RGB2:
    case PVRTC_RGBA2:
        if (!sidesArePowersOfTwo) break;
        DecodePVRTC<8>(width, height, data, destination);
        return true;
    case PVRTC_RGB4:
    case PVRTC_RGBA4:
        if (!sidesArePowersOfTwo) break;
        DecodePVRTC<4>(width, height, data, destination);
        return true;
    default: break;
    }
    return Refuse(width, height, destination);
}

void CopyImageBlocksPadded(TextureFormat format, std::span<const uint8_t> source, int sourceWidth, int sourceHeight,
                           std::span<uint8_t> destination, int destinationWidth, bool zeroPadding) {
    if (zeroPadding) std::ranges::fill(destination, 0);
    const size_t sourceRow = CalculateImageSize(sourceWidth, 1, format);
    const size_t destinationRow = CalculateImageSize(destinationWidth, 1, format);
    const int blockHeight = GetBlockLayout(format).height;
    for (int row = 0; row * blockHeight < sourceHeight; ++row)
        std::ranges::copy(source.subspan(row * sourceRow, sourceRow), &destination[row * destinationRow]);
}

void ExpandColorBlocksWithOpaqueAlpha(std::span<const uint8_t> source, int width, int height,
                                      std::span<uint8_t> destination, int destinationWidth) {
    const size_t sourceRow = CalculateImageSize(width, 1, TextureFormat::DXT1);
    const size_t destinationRow = CalculateImageSize(destinationWidth, 1, TextureFormat::DXT5);
    for (int row = 0; row < (height + 3) / 4; ++row)
        for (size_t block = 0; block < sourceRow / 8; ++block) {
            uint8_t* to = &destination[row * destinationRow + block * 16];
            std::memset(to, 0xFF, 8);
            std::memcpy(to + 8, &source[row * sourceRow + block * 8], 8);
        }
}

} // namespace Nuvak
