#pragma once

#include "Runtime/Graphics/Texture2D.h"

namespace Nuvak {

/// Six square pictures, one for each direction. The device can't show them, so they only stay in memory.
class Cubemap : public Texture2D {
    DECLARE_CLASS(Cubemap, Texture2D)
public:
    Cubemap() { SetDimension(kTextureDimensionCube); }

    bool InitTexture(int width, int height, TextureFormat format, bool mipMap, int imageCount = 6) override;
    void UploadTexture() override {}
};

} // namespace Nuvak
