#include "Runtime/Images/Image.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace Nuvak {

static BlitSurface SurfaceOf(const ImageView& view) {
    return {view.width, view.height, view.rowBytes, TextureFormatToPixelFormat(view.format), view.pixels};
}

PixelFormat TextureFormatToPixelFormat(TextureFormat format) {
    using enum TextureFormat;
    switch (format) {
    case Alpha8: return PixelFormat::Color(1, 0, 0, 0, 0xFF);
    case ARGB4444: return PixelFormat::Color(2, 0x0F00, 0x00F0, 0x000F, 0xF000);
    case RGB565: return PixelFormat::Color(2, 0xF800, 0x07E0, 0x001F, 0);
    case RGB24:
    case Format8: return PixelFormat::Color(3, 0xFF, 0xFF00, 0xFF0000, 0);
    case RGBA32: return PixelFormat::Color(4, 0xFF, 0xFF00, 0xFF0000, 0xFF000000);
    case ARGB32: return PixelFormat::Color(4, 0xFF00, 0xFF0000, 0xFF000000, 0xFF);
    case ARGBFloat: return PixelFormat::Float(16);
    default: return {};
    }
}

ImageView::ImageView(int width, int height, int rowBytes, TextureFormat format, uint8_t* pixels)
    : format(format), width(width), height(height), rowBytes(rowBytes),
      pixels(width > 0 && height > 0 && IsImageFormat(format) ? pixels : nullptr) {}

ImageView::ImageView(int width, int height, TextureFormat format, uint8_t* pixels)
    : ImageView(width, height, GetRowBytes(width, format), format, pixels) {}

void ImageView::BlitFrom(const ImageView& source, BlitMode mode) const {
    BlitSurface::Blit(SurfaceOf(*this), SurfaceOf(source), mode);
}

void ImageView::FlipImageY() const { BlitSurface::FlipVertical(SurfaceOf(*this)); }

void ImageView::ClearImage(uint32_t color, ClearMask mask) const { BlitSurface::Clear(SurfaceOf(*this), color, mask); }

ImageView ImageView::ClipImage(int x, int y, int clipWidth, int clipHeight) const {
    if (!IsValid()) return ImageView(0, 0, format, nullptr);
    x = std::clamp(x, 0, width);
    y = std::clamp(y, 0, height);
    return ImageView(std::min(clipWidth, width - x), std::min(clipHeight, height - y), rowBytes, format,
                     Row(y) + static_cast<ptrdiff_t>(x) * GetBytesPerPixel(format));
}

void ImageView::PadImageBorder(int usedWidth, int usedHeight) const {
    if (!IsValid() || usedWidth <= 0 || usedHeight <= 0 || usedWidth > width || usedHeight > height) return;
    const int bytes = GetBytesPerPixel(format);
    for (int y = 0; y < usedHeight; ++y) {
        uint8_t* row = Row(y);
        for (int x = usedWidth; x < width; ++x) std::memcpy(row + x * bytes, row + (usedWidth - 1) * bytes, bytes);
    }
    for (int y = usedHeight; y < height; ++y) std::memcpy(Row(y), Row(usedHeight - 1), GetRowBytes(width, format));
}

Image::Image(int width, int height, TextureFormat format) : ImageView(width, height, format, nullptr) {
    if (width <= 0 || height <= 0 || !IsImageFormat(format)) return;
    m_Buffer.resize(CalculateImageSize(width, height, format));
    pixels = m_Buffer.data();
}

Image::Image(Image&& other) noexcept
    : ImageView(std::exchange(static_cast<ImageView&>(other), {})), m_Buffer(std::move(other.m_Buffer)) {}

Image& Image::operator=(Image&& other) noexcept {
    static_cast<ImageView&>(*this) = std::exchange(static_cast<ImageView&>(other), {});
    m_Buffer = std::move(other.m_Buffer);
    return *this;
}

void Image::ReformatImage(int newWidth, int newHeight, TextureFormat newFormat, BlitMode mode) {
    if (newWidth == width && newHeight == height && newFormat == format) return;
    Image reformatted(newWidth, newHeight, newFormat);
    reformatted.BlitFrom(*this, mode);
    *this = std::move(reformatted);
}

void CreateMipMap(uint8_t* pixels, int width, int height, TextureFormat format) {
    ImageView level(width, height, format, pixels);
    if (!level.IsValid()) return;
    for (int i = 1; i < CalculateMipMapCount(width, height); ++i) {
        const ImageView next(GetMipMapSide(width, i), GetMipMapSide(height, i), format,
                             level.pixels + CalculateImageSize(level.width, level.height, format));
        next.BlitFrom(level, BlitMode::ScaleFiltered);
        level = next;
    }
}

} // namespace Nuvak
