// How a texture is sampled.
#pragma once

#include "Runtime/GfxDevice/GfxDevice.h"

namespace Nuvak {

struct GLTextureSettings {
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_FilterMode, "m_FilterMode");
        transfer.Transfer(m_Aniso, "m_Aniso");
        transfer.Transfer(m_MipBias, "m_MipBias");
        transfer.Transfer(m_WrapMode, "m_WrapMode");
    }

    /// Replaces modes that don't exist with the nearest one.
    void CheckConsistency();

    /// Tells the device, which has the texture by now.
    void Apply(int textureID, bool hasMipMap) const;
    /// The anisotropy that the texture gets within the limits of the quality settings.
    int GetAnisotropy(bool hasMipMap) const;
    /// From 1 to 16, for all textures that want any. The minimum is for those with mip maps.
    static void SetUserAnisoLimits(int minimum, int maximum);

    TextureFilter m_FilterMode = kFilterBilinear;
    int m_Aniso = 1; ///< 0 for none, whatever the quality
    float m_MipBias = 0;
    TextureWrap m_WrapMode = kWrapRepeat;
};

} // namespace Nuvak
