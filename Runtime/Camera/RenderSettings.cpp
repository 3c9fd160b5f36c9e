#include "Runtime/Camera/RenderSettings.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/BuiltinTextures.h"

namespace Nuvak {

Checked<Material> RenderSettings::GetSkybox() { return GetRenderSettings().m_SkyboxMaterial; }
void RenderSettings::SetSkybox(Material* material) { GetRenderSettings().m_SkyboxMaterial = material; }
void RenderSettings::SetAmbientLight(const ColorRGBAf& color) { GetRenderSettings().m_AmbientLight = color; }

float RenderSettings::GetFogAmount(float distance) const {
    const float depth = m_FogDensity * distance;
    return m_Fog ? 1 - std::exp(-depth * depth) : 0;
}

void RenderSettings::ApplyAmbient() const { GetGfxDevice().SetAmbient(m_AmbientLight * 0.5f); }

void RenderSettings::ApplyFog() const {
    Lumora::GlobalShaderValues& global = Lumora::GetGlobalShaderValues();
    const auto setNumber = [&](const char* name, float value) {
        global.sheet.SetVector(FastPropertyName(name), {value, value, value, value});
    };
    setNumber("nuvak_FogStart", m_LinearFogStart);
    setNumber("nuvak_FogEnd", m_LinearFogEnd);
    setNumber("nuvak_FogDensity", m_FogDensity);
    global.sheet.SetVector(FastPropertyName("nuvak_FogColor"), Lumora::ToVector(m_FogColor));
    global.fogMode = m_Fog ? static_cast<FogMode>(m_FogMode) : kFogDisabled;
}

void RenderSettings::ApplyHaloTexture() const {
    const Texture2D* texture = m_HaloTexture;
    Lumora::SetGlobalTexture(texture ? texture : GetBuiltinSpotCookieTexture(), "_HaloFalloff");
}

void RenderSettings::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (!gGfxDevice) return;
    ApplyFog();
    ApplyHaloTexture();
    GetGfxDevice().DisableLights(0);
}

void RenderSettings::CheckConsistency() {
    Super::CheckConsistency();
    m_FogMode = std::clamp<int>(m_FogMode, kFogDisabled, kFogExponentialSquared);
    m_FogDensity = ClampToUnitRange(m_FogDensity);
    m_HaloStrength = ClampToUnitRange(m_HaloStrength);
}

template <class TransferFunction> void RenderSettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Fog, "m_Fog");
    transfer.Align();
    transfer.Transfer(m_FogColor, "m_FogColor");
    TransferMode<FogMode>(transfer, m_FogMode, "m_FogMode");
    transfer.Transfer(m_FogDensity, "m_FogDensity");
    transfer.Transfer(m_LinearFogStart, "m_LinearFogStart");
    transfer.Transfer(m_LinearFogEnd, "m_LinearFogEnd");
    transfer.Transfer(m_AmbientLight, "m_AmbientLight");
    transfer.Transfer(m_SkyboxMaterial, "m_SkyboxMaterial");
    transfer.Transfer(m_HaloStrength, "m_HaloStrength");
    transfer.Transfer(m_FlareStrength, "m_FlareStrength");
    transfer.Transfer(m_HaloTexture, "m_HaloTexture");
    transfer.Transfer(m_SpotCookie, "m_SpotCookie");
}

IMPLEMENT_CLASS(RenderSettings)

} // namespace Nuvak
