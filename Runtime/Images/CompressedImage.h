// Pictures stored as blocks of several pixels: decoding on the CPU, for devices without the format and for scripts,
// and copies of whole blocks.
#pragma once

#include "Runtime/Images/TextureFormat.h"

#include <span>

namespace Nuvak {

struct ImageView;

/// Decodes one level into the first pixels of an RGBA32 view that has room for it. Without a decoder for the format,
/// and for data that is too short, it answers false and fills the level with grey.
bool DecompressNativeTextureFormat(TextureFormat format, int width, int height, std::span<const uint8_t> source,
                                   const ImageView& destination);

/// Copies the blocks of a picture into the first ones of a larger picture. The others stay, or are filled with zeros.
void CopyImageBlocksPadded(TextureFormat format, std::span<const uint8_t> source, int sourceWidth, int sourceHeight,
                           std::span<uint8_t> destination, int destinationWidth, bool zeroPadding = false);

/// Copies DXT1 blocks into the first ones of a DXT5 picture, opaque.
void ExpandColorBlocksWithOpaqueAlpha(std::span<const uint8_t> source, int width, int height,
                                      std::span<uint8_t> destination, int destinationWidth);

} // namespace Nuvak
