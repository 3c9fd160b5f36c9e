#pragma once

#include "Runtime/Images/Image.h"

#include <string>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// What the current target shows, from its bottom left, as RGBA32.
Image ReadPicture(int width, int height);

/// Compares with a PNG file of the source tree. Renderers round differently, so a few pixels may differ, and all others
/// a little. When it fails, the picture lies in the folder of temporary files, from where a better one can be taken
/// over.
void ExpectPicture(const Image& picture, const std::string& referencePath);

/// The share of pixels with a channel that differs by more than `tolerance`.
double ShareOfDifferentPixels(const ImageView& a, const ImageView& b, int tolerance);

} // namespace Tests
} // namespace Nuvak
