#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/BitField.h"
#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/Texture.h"

namespace Nuvak {

class Flare;

enum LightType : int { kLightSpot, kLightDirectional, kLightPoint };

/// Which lights an object gets when more than eight reach it. A sun among many lamps is to be preferred.
enum LightRenderMode : int { kLightByBrightness, kLightPreferred, kLightLast };

/// What a light that was baked into lightmaps still shines on.
enum Lightmapping : int { kLightsEverything, kLightsObjectsWithoutLightmap, kLightsNothing };

/// A directional light that asks for shadows counts as the more important for it.
struct ShadowSettings {
    ShadowMode m_Type = kShadowsNone;
    ShadowResolution m_Resolution = kShadowResolutionFromQuality;
    float m_Strength = 1;
    float m_Bias = 0.05f;
    float m_Softness = 4;
    float m_SoftnessFade = 1;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

/// Shines from its game object's position, along its forward axis. An object gets eight lights at most, so a floor
/// under many lamps is made of several objects.
class Light : public Behaviour {
    DECLARE_CLASS(Light, Behaviour)
public:
    ~Light() override;

    LightType GetType() const { return m_Type; }
    void SetType(LightType type) { m_Type = type; }
    const ColorRGBAf& GetColor() const { return m_Color; }
    void SetColor(const ColorRGBAf& color) { m_Color = color; }
    float GetIntensity() const { return m_Intensity; }
    void SetIntensity(float intensity) { m_Intensity = std::clamp(intensity, 0.0f, 8.0f); }
    float GetRange() const { return m_Range; }
    void SetRange(float range) { m_Range = std::max(0.0f, range); }
    /// The full angle of a spot light's cone, in degrees.
    float GetSpotAngle() const { return m_SpotAngle; }
    ShadowMode GetShadows() const { return m_Shadows.m_Type; }
    void SetShadows(ShadowMode mode) { m_Shadows.m_Type = mode; }
    uint32_t GetCullingMask() const { return m_CullingMask.m_Bits; }
    bool DrawsHalo() const { return m_DrawHalo; }
    Checked<Flare> GetFlare() const;
    LightRenderMode GetRenderMode() const { return m_RenderMode; }
    Lightmapping GetLightmappingMode() const { return m_ActuallyLightmapped ? m_Lightmapping : kLightsEverything; }

    /// False for a light that is too small to reach anything.
    bool IsValid() const;
    /// In the space of the world. Only for a light that shines.
    VertexLightData ComputeVertexLightData() const;

    void CheckConsistency() override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    void CheckCookie();

    LightType m_Type = kLightPoint;
    ColorRGBAf m_Color = ColorRGBAf::kWhite;
    float m_Intensity = 1;
    float m_Range = 10;
    float m_SpotAngle = 30;
    float m_CookieSize = 10;
    ShadowSettings m_Shadows;
    PPtr<Texture> m_Cookie;
    bool m_DrawHalo = false; // as wide as the range, times the m_HaloStrength of the RenderSettings
    bool m_ActuallyLightmapped = false;
    PPtr<Flare> m_Flare;
    LightRenderMode m_RenderMode = kLightByBrightness;
    BitField m_CullingMask;
    Lightmapping m_Lightmapping = kLightsObjectsWithoutLightmap;
};

/// The lights that shine. One that ends leaves a null behind, whose place the next one takes.
std::span<Light* const> GetLightList();

} // namespace Nuvak
