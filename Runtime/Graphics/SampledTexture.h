#pragma once

#include "Runtime/GfxDevice/GraphicsCaps.h"

namespace Nuvak {

/// What drawing needs to know of a texture. The texture shares this record with the materials that show it, so they see
/// every change at once, and can outlive it.
struct SampledTexture {
    int id = 0; ///< the device's name for it; 0 once the texture is gone
    TextureDimension dimension = kTextureDimension2D;
    float mipBias = 0;
    int width = 1, height = 1; ///< on the device
};

} // namespace Nuvak
