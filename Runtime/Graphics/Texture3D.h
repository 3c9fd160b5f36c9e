#pragma once

#include "Runtime/Graphics/Texture2D.h"

namespace Nuvak {

/// A volume, with one image for each slice. The device can't show it, so it only stays in memory.
class Texture3D : public Texture2D {
    DECLARE_CLASS(Texture3D, Texture2D)
public:
    Texture3D() { SetDimension(kTextureDimension3D); }

    bool InitTexture(int width, int height, TextureFormat format, bool mipMap, int depth = 1) override;
    void UploadTexture() override;
    /// The levels from the full size down to a single point, on a device that had volumes.
    int GetGLMipMapCount() const;
};

} // namespace Nuvak
