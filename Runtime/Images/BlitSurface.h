// Converts, scales, clears and flips pixels on the CPU, for any format whose channels are bit masks of one word.
//
// A channel converts by its highest bits: widening leaves the new low bits zero, narrowing drops low bits. Filtering
// blends between equal formats only; a blit that also converts takes the nearest pixel.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Nuvak {

struct PixelFormat {
    enum class Kind : uint8_t { None, Color, Luminance, Float };

    Kind kind = Kind::None;
    uint8_t bytesPerPixel = 0;
    uint32_t red = 0, green = 0, blue = 0, alpha = 0;

    static constexpr PixelFormat Color(int bytesPerPixel, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
        return {Kind::Color, static_cast<uint8_t>(bytesPerPixel), red, green, blue, alpha};
    }
    /// The intensity stands for red, green and blue.
    static constexpr PixelFormat Luminance(int bytesPerPixel, uint32_t intensity, uint32_t alpha) {
        return {Kind::Luminance, static_cast<uint8_t>(bytesPerPixel), intensity, intensity, intensity, alpha};
    }
    /// Only copied and flipped.
    static constexpr PixelFormat Float(int bytesPerPixel) {
        return {Kind::Float, static_cast<uint8_t>(bytesPerPixel), 0, 0, 0, 0};
    }

    constexpr bool operator==(const PixelFormat&) const = default;
};

enum class BlitMode {
    Convert = 0, ///< copies what fits, from the first row and column
    ScaleNearest = 1,
    ScaleFiltered = 2,
};

/// Which channels clearing changes.
enum ClearMask { kClearColor = 1, kClearAlpha = 2, kClearAll = 3 };

/// Pixels that someone else owns. Surfaces without pixels are passed over.
struct BlitSurface {
    int width = 0, height = 0;
    int pitch = 0; ///< bytes from one row to the next
    PixelFormat format;
    uint8_t* pixels = nullptr;

    static void Blit(const BlitSurface& destination, const BlitSurface& source, BlitMode mode);
    /// `color` is 0xAARRGGBB.
    static void Clear(const BlitSurface& surface, uint32_t color, ClearMask mask);
    static void FlipVertical(const BlitSurface& surface);
};

} // namespace Nuvak
