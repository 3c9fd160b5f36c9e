#pragma once

#include "Runtime/Images/ImageFile.h"

namespace Nuvak {

/// Whether the gamma that a file names changes its colours.
enum class PNGGamma { Apply, Ignore };

/// Decodes a PNG file as ARGB32. Returns what is wrong with it, or nothing.
std::string DecodePNG(std::span<const uint8_t> file, const AllocateImage& allocate, PNGGamma gamma = PNGGamma::Apply);

/// The image is RGB24 or RGBA32.
bool EncodePNG(const ImageView& image, std::vector<uint8_t>& buffer);

} // namespace Nuvak
