// Pixels as colours, for scripts. What can't be done is reported, and changes nothing.
#pragma once

#include "Runtime/Images/TextureFormat.h"
#include "Runtime/Math/Color.h"

#include <span>

namespace Nuvak {

struct ImageView;

struct PixelRectangle {
    int x = 0, y = 0, width = 0, height = 0;
};

/// Reads a rectangle row by row from the bottom. `pixels` are those of a whole picture in ARGB32, RGBA32, RGB24, Alpha8
/// or a DXT format.
bool GetImagePixelBlock(std::span<const uint8_t> pixels, int imageWidth, int imageHeight, TextureFormat format,
                        const PixelRectangle& rectangle, std::span<ColorRGBAf> colors);

/// Writes a rectangle in the same order. The image can't be compressed.
bool SetImagePixelBlock(const ImageView& image, const PixelRectangle& rectangle, std::span<const ColorRGBAf> colors);

/// A place outside the picture is wrapped around when `repeat`, and moved to the border otherwise.
void SetImagePixel(const ImageView& image, int x, int y, bool repeat, const ColorRGBAf& color);

} // namespace Nuvak
