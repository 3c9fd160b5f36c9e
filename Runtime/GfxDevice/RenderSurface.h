// The parts of a render texture that the device draws into.
#pragma once

#include <cstdint>

namespace Nuvak {

// Both are stored with render textures, so any value can come out of a file.

enum RenderTextureFormat : int {
    kRenderTextureARGB32 = 0,
    kRenderTextureDepth = 1, ///< this device has neither it nor 2 and 3
    kRenderTextureRGB565 = 4,
    kRenderTextureARGB4444 = 5,
    kRenderTextureARGB1555 = 6,
    kRenderTextureDefault = 7, ///< that of the current target
    kRenderTextureFormatCount,
};

enum DepthBufferFormat : int { kDepthBufferNone, kDepthBuffer16, kDepthBuffer24 };

/// Colour stands in a texture, depth in a buffer that can't be sampled.
struct RenderSurface {
    int textureID = 0;
    uint32_t renderbuffer = 0;
    int width = 0;
    int height = 0;
    RenderTextureFormat format = kRenderTextureARGB32;
    int byteSize = 0;
};

} // namespace Nuvak
