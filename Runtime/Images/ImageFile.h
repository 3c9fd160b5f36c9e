// PNG and JPEG files in, PNG files out.
//
// A file is decoded whole or not at all: one that is cut off, damaged or claims a size that its data can't fill is
// reported, and the picture that the caller had stays as it was.
#pragma once

#include "Runtime/Images/Image.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

namespace Nuvak {

/// Gives the decoder the pixels to fill, for a file of this size. An invalid view refuses the file.
using AllocateImage = std::function<ImageView(int width, int height, TextureFormat format)>;

/// Decodes a PNG file as ARGB32 or a JPEG file as RGB24. The pixels are complete only when it answers true.
bool DecodeImageFile(std::span<const uint8_t> file, const AllocateImage& allocate);
/// Replaces `image` when the file is sound.
bool DecodeImageFile(std::span<const uint8_t> file, Image& image);

/// Fills `buffer` with a PNG file, which has alpha unless the image is RGB24 or RGB565.
bool ConvertImageToPNGBuffer(const ImageView& image, std::vector<uint8_t>& buffer);
bool SaveImageToPNGFile(const ImageView& image, const std::string& path);

} // namespace Nuvak
