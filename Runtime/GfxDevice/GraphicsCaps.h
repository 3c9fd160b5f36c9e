// What the GL context can do: asked once, when the device is made, and the same until the end.
#pragma once

#include "Runtime/GfxDevice/RenderSurface.h"

#include <array>
#include <cstdint>

namespace Nuvak {

enum TextureDimension {
    kTextureDimensionNone,
    kTextureDimension1D,
    kTextureDimension2D,
    kTextureDimension3D,
    kTextureDimensionCube,
    kTextureDimensionAny,
};

/// This device samples neither volume textures nor cube maps.
constexpr bool IsTextureDimensionSupported(int dimension) {
    return dimension != kTextureDimension3D && dimension != kTextureDimensionCube;
}

inline constexpr int kMaxTextureUnits = 8;
inline constexpr int kMaxVertexLights = 8;

/// The values here are those without a device, as tools see them. What shaders ask for is as in the best one.
struct GraphicsCaps {
    int maxTextureUnits = kMaxTextureUnits; ///< those that the device uses, at most so many
    int maxTextureSize = 256;
    int maxRenderTextureSize = 128;
    int maxAnisotropy = 1;

    /// What GL calls the compressed formats that it decodes by itself, 0 for all others. The index is a TextureFormat.
    std::array<uint32_t, 37> compressedFormats = {};

    bool hasNonPowerOfTwoTextures = true;
    bool hasRenderTextures = true;
    std::array<bool, kRenderTextureFormatCount> renderTextureFormats = {};

    bool hasAnisotropicFiltering = false;
    bool isPowerVR = false;

    /// Asks the current context.
    void Init();
};

inline constinit GraphicsCaps gGraphicsCaps;

} // namespace Nuvak
