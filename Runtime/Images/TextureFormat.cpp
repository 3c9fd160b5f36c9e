#include "Runtime/Images/TextureFormat.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

BlockLayout GetBlockLayout(TextureFormat format) {
    using enum TextureFormat;
    switch (format) {
    case Alpha8: return {1, 1, 1, 1};
    case ARGB4444:
    case RGB565:
    case Format9: return {1, 1, 2, 1};
    case RGB24:
    case Format8: return {1, 1, 3, 1};
    case RGBA32:
    case ARGB32: return {1, 1, 4, 1};
    case ARGBFloat: return {1, 1, 16, 1};
    case DXT1:
    case ETC_RGB4:
    case ATC_RGB4: return {4, 4, 8, 1};
    case DXT3:
    case DXT5:
    case ATC_RGBA8: return {4, 4, 16, 1};
    case Format13:
    case Format20: return {8, 8, 32, 1};
    case Format14:
    case Format15: return {8, 4, 32, 1};
    case Format16:
    case Format17:
    case Format18: return {4, 4, 32, 1};
    case Format19: return {4, 4, 64, 1};
    case PVRTC_RGB2:
    case PVRTC_RGBA2: return {8, 4, 8, 2};
    case PVRTC_RGB4:
    case PVRTC_RGBA4: return {4, 4, 8, 2};
    }
    return {};
}

bool IsValidTextureFormat(TextureFormat format) { return GetBlockLayout(format).bytes != 0; }

bool IsCompressedTextureFormat(TextureFormat format) { return GetBlockLayout(format).width > 1; }

bool IsImageFormat(TextureFormat format) { return format >= TextureFormat::Alpha8 && format <= TextureFormat::Format8; }

int GetBytesPerPixel(TextureFormat format) {
    const BlockLayout layout = GetBlockLayout(format);
    return layout.width == 1 ? layout.bytes : 0;
}

int GetRowBytes(int width, TextureFormat format) { return width * GetBytesPerPixel(format); }

size_t CalculateImageSize(int width, int height, TextureFormat format) {
    const BlockLayout layout = GetBlockLayout(format);
    if (layout.bytes == 0 || width <= 0 || height <= 0) return 0;
    const int columns = std::max((width - 1) / layout.width + 1, layout.minBlocks);
    const int rows = std::max((height - 1) / layout.height + 1, layout.minBlocks);
    return static_cast<size_t>(columns) * rows * layout.bytes;
}

size_t CalculateImageMipMapSize(int width, int height, TextureFormat format, int levels) {
    if (width <= 0 || height <= 0) return 0;
    size_t size = 0;
    for (int level = 0; level < levels; ++level)
        size += CalculateImageSize(GetMipMapSide(width, level), GetMipMapSide(height, level), format);
    return size;
}

size_t CalculateImageMipMapSizeFull(int width, int height, TextureFormat format) {
    return CalculateImageMipMapSize(width, height, format, CalculateMipMapCount(width, height));
}

int CalculateMipMapCount(int width, int height, int depth) {
    return std::bit_width(static_cast<unsigned>(std::max({width, height, depth, 1})));
}

} // namespace Nuvak
