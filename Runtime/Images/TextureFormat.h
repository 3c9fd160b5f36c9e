// The pixel formats of textures and images, and how much memory pictures take in them.
//
// Every format stores whole blocks: a single pixel in the uncompressed formats, a rectangle of pixels in the others.
// Rows run from the bottom of the picture to the top.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Nuvak {

/// The values stand in files. Of the formats named by their number, only the sizes are known.
enum class TextureFormat : int32_t {
    Alpha8 = 1,
    ARGB4444 = 2, ///< 16-bit words, alpha in the highest bits
    RGB24 = 3,    ///< bytes in the order of the name, as in the next two
    RGBA32 = 4,
    ARGB32 = 5,
    ARGBFloat = 6,
    RGB565 = 7,  // 16-bit words, red in the highest bits
    Format8 = 8, ///< the same as RGB24
    Format9 = 9,
    DXT1 = 10,
    DXT3 = 11,
    DXT5 = 12,
    Format13 = 13,
    Format14 = 14,
    Format15 = 15,
    Format16 = 16,
    Format17 = 17,
    Format18 = 18,
    Format19 = 19,
    Format20 = 20,
    PVRTC_RGB2 = 30,
    PVRTC_RGBA2 = 31,
    PVRTC_RGB4 = 32,
    PVRTC_RGBA4 = 33,
    ETC_RGB4 = 34,
    ATC_RGB4 = 35,
    ATC_RGBA8 = 36,
};

/// No picture is wider or higher.
inline constexpr int kMaxImageSide = 10000;

bool IsValidTextureFormat(TextureFormat format);
bool IsCompressedTextureFormat(TextureFormat format);

/// Whether an ImageView can have the format. The blitter converts all of these but ARGBFloat.
bool IsImageFormat(TextureFormat format);

/// 0 for compressed formats.
int GetBytesPerPixel(TextureFormat format);
int GetRowBytes(int width, TextureFormat format);

struct BlockLayout {
    int width, height; ///< in pixels
    int bytes;
    int minBlocks; ///< columns and rows that even the smallest picture has
};
/// All zero for an invalid format.
BlockLayout GetBlockLayout(TextureFormat format);

/// The bytes of one level, of the first `levels` levels of a mip chain, and of a whole one. The second is also where
/// the level of that number starts. Sides go up to kMaxImageSide.
size_t CalculateImageSize(int width, int height, TextureFormat format);
size_t CalculateImageMipMapSize(int width, int height, TextureFormat format, int levels);
size_t CalculateImageMipMapSizeFull(int width, int height, TextureFormat format);

/// The levels from the full size down to a single pixel.
int CalculateMipMapCount(int width, int height, int depth = 1);

/// A side at a mip level.
constexpr int GetMipMapSide(int side, int level) {
    const int scaled = level < 32 ? side >> level : 0;
    return scaled > 1 ? scaled : 1;
}

} // namespace Nuvak
