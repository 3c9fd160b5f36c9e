#include "Runtime/Graphics/Texture.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

static AnisotropicFiltering s_AnisotropicFiltering = kAnisotropicEnable;
static int s_MipSkipLevel = 0;

Texture::Texture() : m_Sampled(std::make_shared<SampledTexture>()) { m_Sampled->id = GfxDevice::CreateTextureID(); }

Texture::~Texture() { m_Sampled->id = 0; }

Vector2f Texture::GetTexelSize() const {
    const int width = GetGLWidth(), height = GetGLHeight();
    if (width <= 0 || height <= 0) return Vector2f::kOne;
    return {1 / static_cast<float>(width), 1 / static_cast<float>(height)};
}

void Texture::SetSettings(const GLTextureSettings& settings) {
    m_TextureSettings = settings;
    ApplySettings();
}

void Texture::SetFilterMode(TextureFilter mode) {
    if (m_TextureSettings.m_FilterMode == mode) return;
    m_TextureSettings.m_FilterMode = mode;
    ApplySettings();
}

void Texture::SetWrapMode(TextureWrap mode) {
    if (m_TextureSettings.m_WrapMode == mode) return;
    m_TextureSettings.m_WrapMode = mode;
    ApplySettings();
}

void Texture::ApplySettings() {
    m_Sampled->mipBias = m_TextureSettings.m_MipBias;
    m_Sampled->width = std::max(GetGLWidth(), 1);
    m_Sampled->height = std::max(GetGLHeight(), 1);
}

void Texture::SetAnisotropicFilteringMode(AnisotropicFiltering mode) {
    if (s_AnisotropicFiltering == mode) return;
    s_AnisotropicFiltering = mode;
    constexpr int kForcedAniso = 9, kMaxAniso = 16;
    GLTextureSettings::SetUserAnisoLimits(mode == kAnisotropicForceEnable ? kForcedAniso : 1,
                                          mode == kAnisotropicDisable ? 1 : kMaxAniso);
    for (Texture* texture : FindAllObjects<Texture>()) texture->ApplySettings();
}

void Texture::SetMipSkipLevel(int level) {
    if (s_MipSkipLevel == level) return;
    s_MipSkipLevel = level;
    for (Texture* texture : FindAllObjects<Texture>()) texture->ReloadToGfxDevice();
}

int Texture::GetMipSkipLevel() { return s_MipSkipLevel; }

template <class TransferFunction> void Texture::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Texture)

} // namespace Nuvak
