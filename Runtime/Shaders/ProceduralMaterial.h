// Materials whose textures a generator makes from a package and some inputs. The engine has no generator: it keeps what
// these assets store, and shows the pixels that were baked into the textures.
#pragma once

#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Shaders/Material.h"

namespace Nuvak {

class ProceduralTexture;

/// The package.
class SubstanceArchive : public NamedObject {
    DECLARE_CLASS(SubstanceArchive, NamedObject)
    std::vector<uint8_t> m_PackageData;
};

struct SubstanceEnumItem {
    int value = 0;
    std::string text;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

struct SubstanceValue {
    float scalar[4] = {};
    PPtr<Texture2D> texture;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

/// One setting of the generator.
struct SubstanceInput {
    std::string name;
    int type = 0;
    SubstanceValue value;
    int internalType = 0;
    uint32_t internalIndex = 0;
    float minimum = 0, maximum = 0, step = 0;
    uint32_t flags = 0;
    std::vector<uint64_t> alteredTexturesUID; ///< a set, in ascending order
    std::vector<SubstanceEnumItem> enumValues;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

class ProceduralMaterial : public Material {
    DECLARE_CLASS(ProceduralMaterial, Material)
public:
    /// Whether there is a generator.
    static bool IsSupported() { return false; }

private:
    PPtr<SubstanceArchive> m_SubstancePackage;
    int m_MaximumSize = 9;
    std::vector<PPtr<ProceduralTexture>> m_Textures;
    std::vector<SubstanceInput> m_Inputs;
    uint32_t m_Flags = 0;
    int m_CacheSize = 0;
};

struct TextureParameters {
    int width = 0, height = 0;
    int mipLevels = 0;
    TextureFormat textureFormat = {};

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

class ProceduralTexture : public Texture {
    DECLARE_CLASS(ProceduralTexture, Texture)
public:
    ProceduralTexture() = default;
    ~ProceduralTexture() override;

    /// Does nothing without baked pixels.
    void UploadBakedTexture();

    // Of what the generator has made.
    int GetDataWidth() const override { return m_TextureParameters.width; }
    int GetDataHeight() const override { return m_TextureParameters.height; }
    bool HasMipMap() const override { return m_TextureParameters.mipLevels != 1; }

    bool ExtractImage(const ImageView&, int) const override { return false; }
    void ReloadToGfxDevice() override { UploadBakedTexture(); }
    void Awake(AwakeMode mode) override;

protected:
    void ApplySettings() override;

private:
    PPtr<ProceduralMaterial> m_SubstanceMaterial;
    uint64_t m_SubstanceTextureUID = 0;
    int m_Type = 0;
    int m_AlphaSource = 0;
    int m_Format = 0; // 0 or 1
    TextureParameters m_TextureParameters;
    std::vector<uint8_t> m_BakedData;
    TextureParameters m_BakedParameters;
    bool m_IsUploaded = false;
};

} // namespace Nuvak
