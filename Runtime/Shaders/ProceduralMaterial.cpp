#include "Runtime/Shaders/ProceduralMaterial.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

/// Only a generator would know what the flags of inputs and materials mean.
constexpr uint32_t Bit(int index) { return 1u << index; }

bool Describes(const TextureParameters& parameters, size_t byteCount) {
    const auto& [width, height, levels, format] = parameters;
    return std::min(width, height) > 0 && std::max(width, height) <= kMaxImageSide && IsValidTextureFormat(format) &&
           levels > 0 && levels <= CalculateMipMapCount(width, height) &&
           CalculateImageMipMapSize(width, height, format, levels) <= byteCount;
}

} // namespace

ProceduralTexture::~ProceduralTexture() {
    if (m_IsUploaded) GetGfxDevice().DeleteTexture(GetTextureID());
}

void ProceduralTexture::UploadBakedTexture() {
    const auto& [width, height, levels, format] = m_BakedParameters;
    if (width == 0) return;
    if (!Describes(m_BakedParameters, m_BakedData.size())) {
        ReportMessage("The pixels don't fit the size of the texture", kLogError, GetInstanceID());
        return;
    }
    GfxDevice& device = GetGfxDevice();
    if (std::exchange(m_IsUploaded, true)) device.DeleteTexture(GetTextureID());
    device.UploadTexture2D(GetTextureID(), m_BakedData, width, height, format, levels, GetMipSkipLevel());
    ApplySettings();
}

void ProceduralTexture::ApplySettings() {
    Super::ApplySettings();
    if (m_IsUploaded) m_TextureSettings.Apply(GetTextureID(), m_BakedParameters.mipLevels != 1);
}

void ProceduralTexture::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_SubstanceMaterial.Get(); // comes into memory with its textures
    UploadBakedTexture();
}

// What is stored

template <class TransferFunction> void SubstanceArchive::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_PackageData, "m_PackageData");
    transfer.Align();
}

template <class TransferFunction> void SubstanceEnumItem::Transfer(TransferFunction& transfer) {
    transfer.Transfer(value, "value");
    transfer.Transfer(text, "text");
}

template <class TransferFunction> void SubstanceValue::Transfer(TransferFunction& transfer) {
    transfer.Transfer(scalar[0], "scalar[0]");
    transfer.Transfer(scalar[1], "scalar[1]");
    transfer.Transfer(scalar[2], "scalar[2]");
    transfer.Transfer(scalar[3], "scalar[3]");
    transfer.Transfer(texture, "texture");
}

template <class TransferFunction> void SubstanceInput::Transfer(TransferFunction& transfer) {
    transfer.Transfer(name, "name");
    transfer.Transfer(type, "type");
    transfer.Transfer(value, "value");
    transfer.Transfer(internalType, "internalType");
    transfer.Transfer(internalIndex, "internalIndex");
    transfer.Transfer(minimum, "minimum");
    transfer.Transfer(maximum, "maximum");
    transfer.Transfer(step, "step");
    transfer.Transfer(flags, "flags");
    transfer.Transfer(alteredTexturesUID, "alteredTexturesUID");
    transfer.Transfer(enumValues, "enumValues");
    if constexpr (TransferFunction::kIsReading) {
        flags = (flags & ~Bit(2)) | Bit(3);
        const std::set<uint64_t> distinct(alteredTexturesUID.begin(), alteredTexturesUID.end());
        alteredTexturesUID.assign(distinct.begin(), distinct.end());
    }
}

template <class TransferFunction> void ProceduralMaterial::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_SubstancePackage, "m_SubstancePackage");
    transfer.Transfer(m_MaximumSize, "m_MaximumSize");
    transfer.Transfer(m_Textures, "m_Textures");
    transfer.Transfer(m_Inputs, "m_Inputs");
    transfer.Transfer(m_Flags, "m_Flags");
    transfer.Transfer(m_CacheSize, "m_CacheSize");
    if (TransferFunction::kIsReading && m_Flags & Bit(2)) m_Flags |= Bit(0);
}

template <class TransferFunction> void TextureParameters::Transfer(TransferFunction& transfer) {
    transfer.Transfer(width, "width");
    transfer.Transfer(height, "height");
    transfer.Transfer(mipLevels, "mipLevels");
    transfer.Transfer(textureFormat, "textureFormat");
}

template <class TransferFunction> void ProceduralTexture::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_SubstanceMaterial, "m_SubstanceMaterial");
    transfer.Transfer(m_SubstanceTextureUID, "m_SubstanceTextureUID");
    transfer.Transfer(m_Type, "Type");
    transfer.Transfer(m_AlphaSource, "AlphaSource");
    transfer.Transfer(m_Format, "Format");
    transfer.Transfer(m_TextureParameters, "m_TextureParameters");
    transfer.Transfer(m_TextureSettings, "m_TextureSettings");
    transfer.Transfer(m_BakedData, "m_BakedData");
    transfer.Align();
    transfer.Transfer(m_BakedParameters, "m_BakedParameters");
    transfer.Transfer(m_LightmapFormat, "m_LightmapFormat");
    if constexpr (TransferFunction::kIsReading) {
        if (m_Format != 1) m_Format = 0;
        m_TextureParameters.width = 0; // nothing is generated yet
    }
}

IMPLEMENT_CLASS(SubstanceArchive)
IMPLEMENT_CLASS(ProceduralMaterial)
IMPLEMENT_CLASS(ProceduralTexture)

} // namespace Nuvak
