// Small encoders for every texture format, to make the files that tests read. They know the formats, not the decoders.
#pragma once

#include "Runtime/Images/Image.h"

#include <vector>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// A picture on which mirrored, moved and swapped parts show. It is easy to compress: all channels follow its light, so
/// that two colours do for any part, and it goes on smoothly from each side to the opposite one.
Image MakeTestPicture(int width, int height);

/// One level of an RGBA32 picture in another format. Compressed formats get one pair of colours a block.
std::vector<uint8_t> EncodeTexture(const ImageView& picture, TextureFormat format);

} // namespace Tests
} // namespace Nuvak
