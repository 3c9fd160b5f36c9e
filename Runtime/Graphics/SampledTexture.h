#pragma once

#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/Math/Vector2f.h"

/// What drawing needs to know of a texture. The texture shares this record with the materials that show it, so they see
/// every change at once, and can outlive it.
struct SampledTexture {
    int id = 0; ///< The device's name for it; 0 once the texture is gone.
    TextureDimension dimension = kTextureDimension2D;
    Vector2f uvScale = {1, 1}; ///< The part of the device's texture that holds the picture.
    float mipBias = 0;
};
