// The picture is cut into blocks of 8 x 8, each with one brightness (Y) and two colour components (Cb, Cr) at full
// resolution. A component's block goes through the cosine transform of Arai, Agui and Nakajima, whose missing scale
// factors are folded into the quantisation, and is written as runs of zeros and values in Huffman codes.
#include "Game/Support/JpegEncoder.h"

#include "Game/Support/JpegTables.h"
#include "NuvakEngine/Debug.h"
#include "Runtime/Graphics/Texture2D.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

using namespace Nuvak;

using namespace JpegTables;

namespace {

constexpr int kSide = 8, kBlockSize = kSide * kSide;
using Block = std::array<float, kBlockSize>;

enum Marker : uint8_t { kSof0 = 0xC0, kDht = 0xC4, kSoi = 0xD8, kEoi = 0xD9, kSos = 0xDA, kDqt = 0xDB, kApp0 = 0xE0 };
constexpr uint8_t kMarkerPrefix = 0xFF;
constexpr int kEndOfBlock = 0x00, kSixteenZeros = 0xF0;

struct JpegImageSource {
    std::vector<ColorRGBAf> Pixels; ///< rows from the bottom
    int Width = 0, Height = 0;

    /// Beyond the edges, they repeat.
    const ColorRGBAf& GetPixel(int x, int y) const {
        return Pixels[std::clamp(y, 0, Height - 1) * Width + std::clamp(x, 0, Width - 1)];
    }
};

struct JpegBitCode {
    int Length = 0;
    int Value = 0;
};
using HuffmanCodes = std::array<JpegBitCode, 256>;

class JpegOutputBuffer {
public:
    void WriteByte(int byte) { m_Bytes += static_cast<char>(byte); }
    void WriteBytes(std::initializer_list<uint8_t> bytes) { m_Bytes.append(bytes.begin(), bytes.end()); }
    void WriteBytes(std::span<const uint8_t> bytes) { m_Bytes.append(bytes.begin(), bytes.end()); }
    void WriteWord(int word) {
        WriteByte(word >> 8);
        WriteByte(word);
    }
    void WriteMarker(Marker marker) { WriteBytes({kMarkerPrefix, marker}); }
    /// The length counts its own two bytes.
    void BeginSegment(Marker marker, int length) {
        WriteMarker(marker);
        WriteWord(length);
    }

    void WriteBits(JpegBitCode code) {
        m_Pending = m_Pending << code.Length | code.Value;
        for (m_PendingCount += code.Length; m_PendingCount >= 8; m_PendingCount -= 8) {
            const auto byte = static_cast<uint8_t>(m_Pending >> (m_PendingCount - 8));
            WriteByte(byte);
            if (byte == kMarkerPrefix) WriteByte(0);
        }
    }
    void PadWithOnes() { WriteBits({8 - m_PendingCount, 0xFF >> m_PendingCount}); }

    std::string GetBytes() && { return std::move(m_Bytes); }

private:
    std::string m_Bytes;
    uint32_t m_Pending = 0;
    int m_PendingCount = 0;
};

template <size_t kCount> HuffmanCodes ComputeHuffmanTable(const HuffmanDefinition<kCount>& definition) {
    HuffmanCodes codes;
    auto symbol = definition.symbols.begin();
    for (int length = 1, code = 0; length <= 16; ++length, code *= 2)
        for (int i = 0; i < definition.counts[length - 1]; ++i) codes[*symbol++] = {length, code++};
    return codes;
}

/// By how much the transform below leaves a frequency too large.
float GetAanFactor(int frequency) {
    return frequency == 0 ? 1 : std::sqrt(2.0f) * std::cos(frequency * std::numbers::pi_v<float> / 16);
}

/// What codes one kind of component: luminance (0) or chrominance (1).
struct ComponentTables {
    ComponentTables(int kind, int qualityScale)
        : dcCodes(ComputeHuffmanTable(kDcHuffman[kind])), acCodes(ComputeHuffmanTable(kAcHuffman[kind])) {
        for (int i = 0; i < kBlockSize; ++i) {
            const int step = std::clamp((kQuantization[kind][i] * qualityScale + 50) / 100, 1, 255);
            steps[kZigZag[i]] = static_cast<uint8_t>(step);
            divisors[i] = 1 / (step * GetAanFactor(i / kSide) * GetAanFactor(i % kSide) * kSide);
        }
    }

    HuffmanCodes dcCodes, acCodes;
    std::array<uint8_t, kBlockSize> steps; ///< in zig-zag order
    Block divisors;                        ///< row by row, to multiply with
};

/// The percentage of the standard's quantisation steps.
int GetQualityScale(float quality) {
    quality = quality > 0 ? std::min(quality, 100.0f) : 1;
    constexpr float kCoarsest = 25500; // every step is at its limit from here on
    return static_cast<int>(quality < 50 ? std::min(5000 / quality, kCoarsest) : 200 - 2 * quality);
}

/// Y, Cb and Cr of the block whose top left corner is this far from the picture's.
std::array<Block, 3> LoadBlock(const JpegImageSource& source, int left, int top) {
    std::array<Block, 3> blocks;
    for (int i = 0; i < kBlockSize; ++i) {
        const ColorRGBAf c = source.GetPixel(left + i % kSide, source.Height - 1 - (top + i / kSide)) * 255;
        blocks[0][i] = 0.299f * c.r + 0.587f * c.g + 0.114f * c.b - 128;
        blocks[1][i] = -0.16874f * c.r - 0.33126f * c.g + 0.5f * c.b;
        blocks[2][i] = 0.5f * c.r - 0.41869f * c.g - 0.08131f * c.b;
    }
    return blocks;
}

/// Of one row or column, in place. cN is cos(N pi / 16).
void TransformLine(float* first, int stride) {
    constexpr float kC4 = 0.707106781f, kC6 = 0.382683433f, kC2MinusC6 = 0.541196100f, kC2PlusC6 = 1.306562965f;
    const auto d = [&](int index) -> float& { return first[index * stride]; };
    const float s07 = d(0) + d(7), s16 = d(1) + d(6), s25 = d(2) + d(5), s34 = d(3) + d(4);
    const float t07 = d(0) - d(7), t16 = d(1) - d(6), t25 = d(2) - d(5), t34 = d(3) - d(4);

    const float a = s07 + s34, b = s07 - s34, e = s16 + s25, f = s16 - s25;
    const float z1 = (f + b) * kC4;
    d(0) = a + e;
    d(4) = a - e;
    d(2) = b + z1;
    d(6) = b - z1;

    const float p = t34 + t25, q = t25 + t16, r = t16 + t07;
    const float z5 = (p - r) * kC6, z2 = kC2MinusC6 * p + z5, z4 = kC2PlusC6 * r + z5;
    const float z11 = t07 + q * kC4, z13 = t07 - q * kC4;
    d(5) = z13 + z2;
    d(3) = z13 - z2;
    d(1) = z11 + z4;
    d(7) = z11 - z4;
}

/// The coefficients in zig-zag order.
std::array<int, kBlockSize> ForwardDctQuantize(Block block, const Block& divisors) {
    for (int row = 0; row < kSide; ++row) TransformLine(&block[row * kSide], 1);
    for (int column = 0; column < kSide; ++column) TransformLine(&block[column], kSide);
    std::array<int, kBlockSize> coefficients;
    for (int i = 0; i < kBlockSize; ++i)
        coefficients[kZigZag[i]] = static_cast<int>(std::lrint(block[i] * divisors[i]));
    return coefficients;
}

/// One code for the zeros before the value and for its number of bits, then those bits: inverted when it is negative.
void WriteValue(JpegOutputBuffer& output, const HuffmanCodes& codes, int zeros, int value) {
    const int category = std::bit_width(static_cast<unsigned>(std::abs(value)));
    output.WriteBits(codes[zeros * 16 + category]);
    output.WriteBits({category, value < 0 ? value + (1 << category) - 1 : value});
}

/// A block's mean is written as the change from that of the last block, and returned.
int ProcessDataUnit(JpegOutputBuffer& output, const Block& block, const ComponentTables& tables, int lastMean) {
    const std::array<int, kBlockSize> coefficients = ForwardDctQuantize(block, tables.divisors);
    WriteValue(output, tables.dcCodes, 0, coefficients[0] - lastMean);
    int zeros = 0;
    for (const int coefficient : std::span(coefficients).subspan(1)) {
        if (coefficient == 0) {
            ++zeros;
            continue;
        }
        for (; zeros >= 16; zeros -= 16) output.WriteBits(tables.acCodes[kSixteenZeros]);
        WriteValue(output, tables.acCodes, std::exchange(zeros, 0), coefficient);
    }
    if (zeros > 0) output.WriteBits(tables.acCodes[kEndOfBlock]);
    return coefficients[0];
}

void WriteApp0(JpegOutputBuffer& output) {
    output.BeginSegment(kApp0, 16);
    output.WriteBytes({'J', 'F', 'I', 'F', 0, 1, 1}); // version 1.1
    output.WriteBytes({0, 0, 1, 0, 1, 0, 0});         // square pixels, no thumbnail
}

void WriteDqt(JpegOutputBuffer& output, const ComponentTables (&tables)[2]) {
    output.BeginSegment(kDqt, 132);
    for (int kind : {0, 1}) {
        output.WriteByte(kind);
        output.WriteBytes(tables[kind].steps);
    }
}

void WriteSof0(JpegOutputBuffer& output, int width, int height) {
    output.BeginSegment(kSof0, 17);
    output.WriteByte(8); // bits of a sample
    output.WriteWord(height);
    output.WriteWord(width);
    output.WriteBytes({3, 1, 0x11, 0, 2, 0x11, 1, 3, 0x11, 1}); // three components: number, sampling, quantisation
}

void WriteDht(JpegOutputBuffer& output) {
    const auto write = [&](int identifier, const auto& definition) {
        output.WriteByte(identifier);
        output.WriteBytes(definition.counts);
        output.WriteBytes(definition.symbols);
    };
    output.BeginSegment(kDht, 418);
    for (int kind : {0, 1}) {
        write(kind, kDcHuffman[kind]);
        write(0x10 | kind, kAcHuffman[kind]);
    }
}

void WriteScan(JpegOutputBuffer& output, const JpegImageSource& source, const ComponentTables (&tables)[2]) {
    output.BeginSegment(kSos, 12);
    output.WriteBytes({3, 1, 0x00, 2, 0x11, 3, 0x11}); // three components: number, Huffman tables
    output.WriteBytes({0, kBlockSize - 1, 0});         // all coefficients, all their bits

    int means[3] = {};
    for (int top = 0; top < source.Height; top += kSide) {
        for (int left = 0; left < source.Width; left += kSide) {
            const std::array<Block, 3> blocks = LoadBlock(source, left, top);
            for (int i = 0; i < 3; ++i) means[i] = ProcessDataUnit(output, blocks[i], tables[i > 0], means[i]);
        }
    }
    output.PadWithOnes();
}

std::string Encode(const JpegImageSource& source, int qualityScale) {
    const ComponentTables tables[2] = {{0, qualityScale}, {1, qualityScale}};
    JpegOutputBuffer output;
    output.WriteMarker(kSoi);
    WriteApp0(output);
    WriteDqt(output, tables);
    WriteSof0(output, source.Width, source.Height);
    WriteDht(output);
    WriteScan(output, source, tables);
    output.WriteMarker(kEoi);
    return std::move(output).GetBytes();
}

} // namespace

JpegEncoder::JpegEncoder(const Texture2D& texture, float quality) {
    JpegImageSource source = {texture.GetPixels(), texture.GetDataWidth(), texture.GetDataHeight()};
    m_Worker = std::jthread([this, source = std::move(source), scale = GetQualityScale(quality)] {
        if (!source.Pixels.empty()) m_Bytes = Encode(source, scale);
        m_Done.store(true, std::memory_order_release);
    });
}

std::string JpegEncoder::GetBytes() const {
    if (IsDone()) return m_Bytes;
    Debug::LogError("The JPEG file isn't complete yet.");
    return {};
}
