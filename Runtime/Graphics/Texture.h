#pragma once

#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/Graphics/SampledTexture.h"
#include "Runtime/Graphics/TextureSettings.h"
#include "Runtime/Math/Vector2f.h"

#include <memory>

namespace Nuvak {

struct ImageView;

enum AnisotropicFiltering {
    kAnisotropicDisable,
    kAnisotropicEnable, ///< as each texture says
    kAnisotropicForceEnable,
};

/// Everything that can be shown on a surface.
class Texture : public NamedObject {
    DECLARE_CLASS(Texture, NamedObject)
public:
    Texture();
    ~Texture() override;

    TextureDimension GetDimension() const { return m_Sampled->dimension; }
    /// The size of the picture. The device's texture can be larger.
    virtual int GetDataWidth() const = 0;
    virtual int GetDataHeight() const = 0;
    int GetWidth() const { return GetDataWidth(); }
    int GetHeight() const { return GetDataHeight(); }
    virtual int GetGLWidth() const { return GetDataWidth(); }
    virtual int GetGLHeight() const { return GetDataHeight(); }
    virtual bool HasMipMap() const = 0;
    /// Fills the view with the picture, scaled. False when the pixels aren't in memory.
    virtual bool ExtractImage(const ImageView& destination, int imageIndex = 0) const = 0;

    /// What materials share with the texture. The picture covers all of it.
    std::shared_ptr<const SampledTexture> GetSampledTexture() const { return m_Sampled; }
    /// What shows the picture pixel by pixel, as the GUI does: the lower left part of the device's texture, as large as
    /// the picture.
    virtual int GetTextureID() const { return m_Sampled->id; }
    /// A pixel of the device's texture in texture coordinates.
    Vector2f GetTexelSize() const;

    const GLTextureSettings& GetSettings() const { return m_TextureSettings; }
    void SetSettings(const GLTextureSettings& settings);
    void SetFilterMode(TextureFilter mode);
    void SetWrapMode(TextureWrap mode);

    /// Hands the texture to the device again, as the quality settings have changed.
    virtual void ReloadToGfxDevice() = 0;

    void CheckConsistency() override { m_TextureSettings.CheckConsistency(); }
    void ResetToDefaults() override { m_LightmapFormat = 0; }
    bool SkipReferencesWhenCollecting() const override { return true; }

    // For all textures. Those in memory follow.

    static void SetAnisotropicFilteringMode(AnisotropicFiltering mode);
    /// The number of largest levels that the device doesn't get.
    static void SetMipSkipLevel(int level);
    static int GetMipSkipLevel();

protected:
    void SetDimension(TextureDimension dimension) { m_Sampled->dimension = dimension; }
    /// Makes the settings known to the materials and, if it has the texture, to the device.
    virtual void ApplySettings();

    GLTextureSettings m_TextureSettings;
    int m_LightmapFormat = 0;

private:
    std::shared_ptr<SampledTexture> m_Sampled;
};

} // namespace Nuvak
