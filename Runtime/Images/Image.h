// Pictures in memory. Rows run from the bottom of the picture to the top.
#pragma once

#include "Runtime/Images/BlitSurface.h"
#include "Runtime/Images/TextureFormat.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace Nuvak {

/// A picture whose pixels someone else owns. Like a span, it doesn't make them constant by being so itself. Without
/// pixels it is invalid, and every operation passes it over.
struct ImageView {
    TextureFormat format = TextureFormat::ARGB32;
    int width = 0, height = 0;
    int rowBytes = 0; ///< from one row to the next
    uint8_t* pixels = nullptr;

    ImageView() = default;
    /// Invalid when it would be empty, or for compressed formats.
    ImageView(int width, int height, int rowBytes, TextureFormat format, uint8_t* pixels);
    /// The same with rows that follow each other closely.
    ImageView(int width, int height, TextureFormat format, uint8_t* pixels);
    /// For pixels that the view is only used to read.
    static ImageView ForReading(int width, int height, TextureFormat format, const uint8_t* pixels) {
        return ImageView(width, height, format, const_cast<uint8_t*>(pixels));
    }

    bool IsValid() const { return pixels != nullptr; }
    uint8_t* Row(int y) const { return pixels + static_cast<ptrdiff_t>(y) * rowBytes; }

    void BlitFrom(const ImageView& source, BlitMode mode = BlitMode::Convert) const;
    void FlipImageY() const;
    /// `color` is 0xAARRGGBB.
    void ClearImage(uint32_t color, ClearMask mask = kClearAll) const;
    /// The part of a rectangle that lies in the picture.
    ImageView ClipImage(int x, int y, int width, int height) const;
    /// Repeats the last column and row of a used part, which starts at the first pixel, through the rest.
    void PadImageBorder(int usedWidth, int usedHeight) const;
};

/// A picture that owns its pixels.
class Image : public ImageView {
public:
    Image() = default;
    /// Black and transparent. Invalid for the sizes and formats for which a view would be.
    Image(int width, int height, TextureFormat format);
    Image(Image&& other) noexcept;
    Image& operator=(Image&& other) noexcept;

    /// Changes size and format, and keeps the picture as the blit mode says.
    void ReformatImage(int width, int height, TextureFormat format, BlitMode mode = BlitMode::Convert);

private:
    std::vector<uint8_t> m_Buffer;
};

PixelFormat TextureFormatToPixelFormat(TextureFormat format);

/// Fills the levels that follow the first, each from the one before it. `pixels` holds the whole chain.
void CreateMipMap(uint8_t* pixels, int width, int height, TextureFormat format);

} // namespace Nuvak
