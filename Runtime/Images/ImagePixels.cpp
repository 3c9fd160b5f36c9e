#include "Runtime/Images/ImagePixels.h"

#include "Runtime/Images/CompressedImage.h"
#include "Runtime/Images/Image.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

namespace {

/// Where a pixel keeps its channels; -1 for one that it hasn't, which reads as 1.
struct ChannelBytes {
    int red, green, blue, alpha;
};

/// Null for a format without colours of one byte a channel.
const ChannelBytes* FindChannelBytes(TextureFormat format) {
    static constexpr ChannelBytes kARGB = {1, 2, 3, 0}, kRGBA = {0, 1, 2, 3}, kRGB = {0, 1, 2, -1},
                                  kAlpha = {-1, -1, -1, 0};
    switch (format) {
    case TextureFormat::ARGB32: return &kARGB;
    case TextureFormat::RGBA32: return &kRGBA;
    case TextureFormat::RGB24: return &kRGB;
    case TextureFormat::Alpha8: return &kAlpha;
    default: return nullptr;
    }
}

ColorRGBAf ReadPixel(const uint8_t* pixel, const ChannelBytes& bytes) {
    const auto read = [&](int byte) { return byte < 0 ? uint8_t(255) : pixel[byte]; };
    return ColorRGBAf::FromRGBA32({read(bytes.red), read(bytes.green), read(bytes.blue), read(bytes.alpha)});
}

void WritePixel(uint8_t* pixel, const ChannelBytes& bytes, const ColorRGBAf& color) {
    const auto write = [&](int byte, uint8_t value) {
        if (byte >= 0) pixel[byte] = value;
    };
    const ColorRGBA32 packed = ColorRGBA32::FromColorRGBAf(color);
    write(bytes.red, packed.r);
    write(bytes.green, packed.g);
    write(bytes.blue, packed.b);
    write(bytes.alpha, packed.a);
}

bool IsDXT(TextureFormat format) { return format >= TextureFormat::DXT1 && format <= TextureFormat::DXT5; }

/// Reads through a copy of the blocks that the rectangle touches.
void GetDXTPixelBlock(std::span<const uint8_t> pixels, int imageWidth, TextureFormat format,
                      const PixelRectangle& rectangle, std::span<ColorRGBAf> colors) {
    const int left = rectangle.x / 4 * 4, bottom = rectangle.y / 4 * 4;
    const Image decoded(rectangle.x + rectangle.width - left, rectangle.y + rectangle.height - bottom,
                        TextureFormat::RGBA32);
    for (int y = 0; y < decoded.height; y += 4) {
        const size_t firstBlock =
            CalculateImageSize(imageWidth, bottom + y, format) + CalculateImageSize(left, 1, format);
        DecompressNativeTextureFormat(format, decoded.width, std::min(4, decoded.height - y),
                                      pixels.subspan(firstBlock),
                                      decoded.ClipImage(0, y, decoded.width, decoded.height));
    }
    GetImagePixelBlock({decoded.pixels, CalculateImageSize(decoded.width, decoded.height, decoded.format)},
                       decoded.width, decoded.height, decoded.format,
                       {rectangle.x - left, rectangle.y - bottom, rectangle.width, rectangle.height}, colors);
}

} // namespace

bool GetImagePixelBlock(std::span<const uint8_t> pixels, int imageWidth, int imageHeight, TextureFormat format,
                        const PixelRectangle& rectangle, std::span<ColorRGBAf> colors) {
    const auto [x, y, width, height] = rectangle;
    if (width < 1 || height < 1) {
        ReportMessage("Width and height must be positive");
        return false;
    }
    std::string outside;
    if (x < 0) outside = FormatString("Texture rectangle is out of bounds (%d < 0)", x);
    if (y < 0) outside = FormatString("Texture rectangle is out of bounds (%d < 0)", y);
    if (x > imageWidth - width)
        outside = FormatString("Texture rectangle is out of bounds (%d + %d > %d)", x, width, imageWidth);
    if (y > imageHeight - height)
        outside = FormatString("Texture rectangle is out of bounds (%d + %d > %d)", y, height, imageHeight);
    if (!outside.empty()) {
        ReportMessage(outside);
        return false;
    }
    if (colors.size() < static_cast<size_t>(width) * height) {
        ReportMessage("Array size must be at least width*height");
        return false;
    }

    if (IsDXT(format)) {
        GetDXTPixelBlock(pixels, imageWidth, format, rectangle, colors);
        return true;
    }
    const ChannelBytes* bytes = FindChannelBytes(format);
    if (!bytes) {
        ReportMessage("Unsupported texture format - needs to be ARGB32, RGBA32, RGB24, Alpha8 or DXT");
        return false;
    }
    const int pixelBytes = GetBytesPerPixel(format);
    auto color = colors.begin();
    for (int row = y; row < y + height; ++row) {
        const uint8_t* pixel = &pixels[(static_cast<size_t>(row) * imageWidth + x) * pixelBytes];
        for (int i = 0; i < width; ++i, pixel += pixelBytes) *color++ = ReadPixel(pixel, *bytes);
    }
    return true;
}

bool SetImagePixelBlock(const ImageView& image, const PixelRectangle& rectangle, std::span<const ColorRGBAf> colors) {
    const auto [x, y, width, height] = rectangle;
    const ChannelBytes* bytes = FindChannelBytes(image.format);
    const char* error = nullptr;
    if (!bytes)
        error = "Unsupported texture format - needs to be ARGB32, RGBA32, RGB24 or Alpha8";
    else if (width < 1 || height < 1)
        error = "Width and height must be positive";
    else if (colors.size() < static_cast<size_t>(width) * height)
        error = "Array size must be at least width*height";
    else if (x < 0 || y < 0 || x > image.width - width || y > image.height - height)
        error = "Texture rectangle is out of bounds";
    if (error) {
        ReportMessage(error);
        return false;
    }

    const int pixelBytes = GetBytesPerPixel(image.format);
    auto color = colors.begin();
    for (int row = y; row < y + height; ++row) {
        uint8_t* pixel = image.Row(row) + x * pixelBytes;
        for (int i = 0; i < width; ++i, pixel += pixelBytes) WritePixel(pixel, *bytes, *color++);
    }
    return true;
}

void SetImagePixel(const ImageView& image, int x, int y, bool repeat, const ColorRGBAf& color) {
    const ChannelBytes* bytes = FindChannelBytes(image.format);
    if (!bytes) {
        ReportMessage("Unsupported texture format - needs to be ARGB32, RGBA32, RGB24 or Alpha8");
        return;
    }
    if (!image.IsValid()) return;
    const auto inside = [&](int place, int side) {
        return repeat ? (place % side + side) % side : std::clamp(place, 0, side - 1);
    };
    WritePixel(image.Row(inside(y, image.height)) + inside(x, image.width) * GetBytesPerPixel(image.format), *bytes,
               color);
}

} // namespace Nuvak
