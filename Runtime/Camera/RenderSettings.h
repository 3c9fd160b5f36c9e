#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Shaders/Material.h"

namespace Nuvak {

/// The air of a level: its fog, the light that comes from everywhere, and its sky.
class RenderSettings : public LevelGameManager {
    DECLARE_CLASS(RenderSettings, LevelGameManager)
public:
    // The sky of the level that runs, for all cameras without one of their own. Null for none.
    static Checked<Material> GetSkybox();
    static void SetSkybox(Material* material);
    static void SetAmbientLight(const ColorRGBAf& color);

    float GetHaloStrength() const { return m_HaloStrength; }
    float GetFlareStrength() const { return m_FlareStrength; }
    /// From 0 to 1: how much of something at this distance is lost, as if the fog were of the squared kind.
    float GetFogAmount(float distance) const;

    /// The device gets half of it, as lit passes double their light.
    void ApplyAmbient() const;

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;

private:
    void ApplyFog() const;
    void ApplyHaloTexture() const;

    bool m_Fog = false;
    ColorRGBAf m_FogColor = {0.5f, 0.5f, 0.5f, 1};
    int m_FogMode = kFogExponentialSquared;
    float m_FogDensity = 0.01f;
    float m_LinearFogStart = 0;
    float m_LinearFogEnd = 300;
    ColorRGBAf m_AmbientLight = {0.2f, 0.2f, 0.2f, 1};
    PPtr<Material> m_SkyboxMaterial;
    float m_HaloStrength = 0.5f;
    float m_FlareStrength = 1;
    PPtr<Texture2D> m_HaloTexture;
    PPtr<Texture2D> m_SpotCookie;
};

inline RenderSettings& GetRenderSettings() { return *GetManager<RenderSettings>(); }

} // namespace Nuvak
