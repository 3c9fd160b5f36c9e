#pragma once

#include "Runtime/Images/ImageFile.h"

/// Decodes a PNG file as ARGB32. Returns what is wrong with it, or nothing.
std::string DecodePNG(std::span<const uint8_t> file, const AllocateImage& allocate);

/// The image is RGB24 or RGBA32.
bool EncodePNG(const ImageView& image, std::vector<uint8_t>& buffer);
