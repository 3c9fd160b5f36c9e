#include "Runtime/Images/BlitSurface.h"

#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <type_traits>
#include <vector>

namespace Nuvak {

namespace {

using Kind = PixelFormat::Kind;

template <int Bytes> uint32_t LoadPixel(const uint8_t* from) {
    uint32_t pixel = 0;
    for (int i = 0; i < Bytes; ++i) pixel |= static_cast<uint32_t>(from[i]) << (8 * i); // faster than a copy of 3 bytes
    return pixel;
}

template <int Bytes> void StorePixel(uint8_t* to, uint32_t pixel) { std::memcpy(to, &pixel, Bytes); }

/// Calls `work` with the size of a pixel as a constant.
template <class Work> void WithPixelBytes(int bytes, Work work) {
    switch (bytes) {
    case 1: return work(std::integral_constant<int, 1>());
    case 2: return work(std::integral_constant<int, 2>());
    case 3: return work(std::integral_constant<int, 3>());
    case 4: return work(std::integral_constant<int, 4>());
    }
}

/// Moves the bits of one mask so that the highest lands on the highest of another.
class ChannelMove {
public:
    ChannelMove() = default;
    ChannelMove(uint32_t from, uint32_t to) {
        if (from == 0 || to == 0) return;
        const int distance = std::countl_zero(from) - std::countl_zero(to);
        m_Left = std::max(distance, 0);
        m_Right = std::max(-distance, 0);
        m_Mask = from & (to >> m_Left << m_Right); // without the low bits that `to` has no room for
    }

    uint32_t operator()(uint32_t pixel) const { return (pixel & m_Mask) << m_Left >> m_Right; }

private:
    uint32_t m_Mask = 0;
    int m_Left = 0, m_Right = 0;
};

class Conversion {
public:
    Conversion(const PixelFormat& to, const PixelFormat& from)
        : m_ToGrey(to.kind == Kind::Luminance), m_Red(from.red, m_ToGrey ? 0xFF : to.red),
          m_Green(from.green, m_ToGrey ? 0xFF : to.green), m_Blue(from.blue, m_ToGrey ? 0xFF : to.blue),
          m_Grey(0xFF, to.blue), m_Alpha(from.alpha, to.alpha), m_Opaque(from.alpha ? 0 : to.alpha) {}

    uint32_t operator()(uint32_t pixel) const {
        const uint32_t red = m_Red(pixel), green = m_Green(pixel), blue = m_Blue(pixel);
        const uint32_t color =
            m_ToGrey ? m_Grey(red * 299 / 1000 + green * 587 / 1000 + blue * 114 / 1000) : red | green | blue;
        return color | m_Alpha(pixel) | m_Opaque;
    }

private:
    bool m_ToGrey;
    ChannelMove m_Red, m_Green, m_Blue, m_Grey, m_Alpha;
    uint32_t m_Opaque;
};

void ConvertRow(uint8_t* to, int toBytes, const uint8_t* from, int fromBytes, int width, const Conversion& conversion) {
    WithPixelBytes(toBytes, [&](auto toSize) {
        WithPixelBytes(fromBytes, [&, convert = conversion](auto fromSize) {
            for (int x = 0; x < width; ++x)
                StorePixel<toSize>(to + x * toSize, convert(LoadPixel<fromSize>(from + x * fromSize)));
        });
    });
}

/// Where the rows or columns of a destination lie in its source, in 1/65536 of a pixel.
class SourcePositions {
public:
    SourcePositions(int source, int destination, bool filtered) {
        if (filtered && destination >= source) {
            // The first and the last pixels of both fall together.
            m_Step = (static_cast<int64_t>(source - 1) << 16) / std::max(destination - 1, 1);
            return;
        }
        m_Step = (static_cast<int64_t>(source) << 16) / destination;
        m_Start = m_Step / 2 - (filtered ? 0x8000 : 0);
    }

    int Pixel(int index) const { return static_cast<int>((*this)[index] >> 16); }
    uint32_t Fraction(int index) const { return (*this)[index] & 0xFFFF; }

private:
    int64_t operator[](int index) const { return m_Start + index * m_Step; }

    int64_t m_Start = 0, m_Step;
};

void SampleNearest(uint8_t* to, int width, const uint8_t* from, int bytes, const SourcePositions& columns) {
    WithPixelBytes(bytes, [&](auto size) {
        for (int x = 0; x < width; ++x) std::memcpy(to + x * size, from + columns.Pixel(x) * size, size);
    });
}

/// Blends the two pixels beside a position in each of two rows, and then both results. The formats of the hardware
/// blend packed channels in their own width with weights of few bits, all others as bytes with weights of 16 bits.
class Filter {
public:
    explicit Filter(const PixelFormat& format) : m_Format(format), m_WeightBits(WeightBits(format)) {
        const std::array masks = {format.red, format.green, format.blue, format.alpha};
        for (size_t i = 0; i < masks.size(); ++i) {
            const uint32_t value = m_WeightBits == 16 || masks[i] == 0 ? 0xFF : masks[i] >> std::countr_zero(masks[i]);
            m_Unpack[i] = {masks[i], value};
            m_Pack[i] = {value, masks[i]};
        }
        m_WholeBytes = std::ranges::all_of(masks, [](uint32_t mask) {
            return mask == 0 || (mask >> std::countr_zero(mask) == 0xFF && std::countr_zero(mask) % 8 == 0);
        });
    }

    void Row(uint8_t* to, int width, const uint8_t* lower, const uint8_t* upper, uint32_t upperFraction,
             int sourceWidth, const SourcePositions& columns) const {
        WithPixelBytes(m_Format.bytesPerPixel, [&](auto size) {
            const uint32_t upperWeight = upperFraction >> (16 - m_WeightBits);
            for (int x = 0; x < width; ++x) {
                const int left = columns.Pixel(x) * size;
                const int right = std::min(left + size, (sourceWidth - 1) * size);
                const uint32_t rightWeight = columns.Fraction(x) >> (16 - m_WeightBits);
                const auto blend = [&](uint32_t lowerLeft, uint32_t lowerRight, uint32_t upperLeft,
                                       uint32_t upperRight) {
                    return Blend(Blend(lowerLeft, lowerRight, rightWeight), Blend(upperLeft, upperRight, rightWeight),
                                 upperWeight);
                };
                if (m_WholeBytes) {
                    for (int i = 0; i < size; ++i)
                        to[x * size + i] = static_cast<uint8_t>(
                            blend(lower[left + i], lower[right + i], upper[left + i], upper[right + i]));
                    continue;
                }
                const uint32_t lowerLeft = LoadPixel<size>(lower + left), lowerRight = LoadPixel<size>(lower + right);
                const uint32_t upperLeft = LoadPixel<size>(upper + left), upperRight = LoadPixel<size>(upper + right);
                uint32_t pixel = 0;
                for (size_t i = 0; i < m_Unpack.size(); ++i) {
                    const ChannelMove unpack = m_Unpack[i];
                    pixel |=
                        m_Pack[i](blend(unpack(lowerLeft), unpack(lowerRight), unpack(upperLeft), unpack(upperRight)));
                }
                StorePixel<size>(to + x * size, pixel);
            }
        });
    }

private:
    static int WeightBits(const PixelFormat& format) {
        if (format == PixelFormat::Color(2, 0x0F00, 0x00F0, 0x000F, 0xF000)) return 4;
        if (format == PixelFormat::Color(2, 0xF800, 0x07E0, 0x001F, 0)) return 5;
        if (format == PixelFormat::Color(2, 0x7C00, 0x03E0, 0x001F, 0x8000)) return 5;
        if (format == PixelFormat::Color(3, 0xFF0000, 0xFF00, 0xFF, 0)) return 8;
        if (format == PixelFormat::Color(4, 0xFF0000, 0xFF00, 0xFF, 0xFF000000)) return 8;
        return 16;
    }

    uint32_t Blend(uint32_t a, uint32_t b, uint32_t weightOfB) const {
        return (((1u << m_WeightBits) - weightOfB) * a + weightOfB * b) >> m_WeightBits;
    }

    PixelFormat m_Format;
    int m_WeightBits;
    std::array<ChannelMove, 4> m_Unpack, m_Pack;
    bool m_WholeBytes;
};

uint8_t* RowOf(const BlitSurface& surface, int y) { return surface.pixels + static_cast<ptrdiff_t>(y) * surface.pitch; }

bool IsEmpty(const BlitSurface& surface) { return surface.width <= 0 || surface.height <= 0 || !surface.pixels; }

/// Float formats and unknown ones aren't.
bool IsPacked(const PixelFormat& format) { return format.kind == Kind::Color || format.kind == Kind::Luminance; }

} // namespace

void BlitSurface::Blit(const BlitSurface& destination, const BlitSurface& source, BlitMode mode) {
    if (IsEmpty(destination) || IsEmpty(source)) return;
    const bool convert = destination.format != source.format;
    const bool scale =
        mode != BlitMode::Convert && (destination.width != source.width || destination.height != source.height);
    const int fittingWidth = std::min(destination.width, source.width);
    const int fittingHeight = std::min(destination.height, source.height);
    const int toBytes = destination.format.bytesPerPixel;
    const int fromBytes = source.format.bytesPerPixel;

    if (!convert && !scale) {
        for (int y = 0; y < fittingHeight; ++y)
            std::memcpy(RowOf(destination, y), RowOf(source, y), static_cast<size_t>(fittingWidth) * toBytes);
        return;
    }
    if (!IsPacked(destination.format) || !IsPacked(source.format)) {
        ReportMessage("Float blitting is not supported in the standalone player");
        return;
    }

    const Conversion conversion(destination.format, source.format);
    if (!scale) {
        for (int y = 0; y < fittingHeight; ++y)
            ConvertRow(RowOf(destination, y), toBytes, RowOf(source, y), fromBytes, fittingWidth, conversion);
        return;
    }

    const bool filtered = mode == BlitMode::ScaleFiltered && !convert;
    const SourcePositions columns(source.width, destination.width, filtered);
    const SourcePositions rows(source.height, destination.height, filtered);
    const Filter filter(source.format);
    std::vector<uint8_t> sampled(convert ? static_cast<size_t>(destination.width) * fromBytes : 0);
    for (int y = 0; y < destination.height; ++y) {
        uint8_t* to = RowOf(destination, y);
        const uint8_t* from = RowOf(source, rows.Pixel(y));
        if (filtered) {
            const uint8_t* next = RowOf(source, std::min(rows.Pixel(y) + 1, source.height - 1));
            filter.Row(to, destination.width, from, next, rows.Fraction(y), source.width, columns);
        } else if (convert) {
            SampleNearest(sampled.data(), destination.width, from, fromBytes, columns);
            ConvertRow(to, toBytes, sampled.data(), fromBytes, destination.width, conversion);
        } else {
            SampleNearest(to, destination.width, from, fromBytes, columns);
        }
    }
}

void BlitSurface::Clear(const BlitSurface& surface, uint32_t color, ClearMask mask) {
    if (IsEmpty(surface)) return;
    if (!IsPacked(surface.format)) {
        ReportMessage("Clearing float images not supported in player");
        return;
    }

    const PixelFormat& format = surface.format;
    const uint32_t changed =
        (mask & kClearColor ? format.red | format.green | format.blue : 0) | (mask & kClearAlpha ? format.alpha : 0);
    const uint32_t value =
        Conversion(format, PixelFormat::Color(4, 0xFF0000, 0xFF00, 0xFF, 0xFF000000))(color) & changed;
    WithPixelBytes(format.bytesPerPixel, [&](auto size) {
        for (int y = 0; y < surface.height; ++y) {
            uint8_t* row = RowOf(surface, y);
            for (int x = 0; x < surface.width; ++x)
                StorePixel<size>(row + x * size, (LoadPixel<size>(row + x * size) & ~changed) | value);
        }
    });
}

void BlitSurface::FlipVertical(const BlitSurface& surface) {
    if (IsEmpty(surface)) return;
    const int rowBytes = surface.width * surface.format.bytesPerPixel;
    for (int low = 0, high = surface.height - 1; low < high; ++low, --high)
        std::swap_ranges(RowOf(surface, low), RowOf(surface, low) + rowBytes, RowOf(surface, high));
}

} // namespace Nuvak
