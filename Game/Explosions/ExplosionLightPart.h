#pragma once

#include "Game/Explosions/ExplosionPart.h"
#include "Runtime/Camera/Light.h"

/// Flashes a point light, which fades evenly. It minds neither the delay nor IsOn.
class ExplosionLightPart : public ExplosionPart {
public:
    float Intensity = 0;
    // What RestoreDefaults writes.
    float DefaultIntensity = 1;
    ColorRGBAf DefaultColor = ColorRGBAf::kWhite;
    EXPLOSION_PART_FIELDS(Intensity, DefaultIntensity, DefaultColor)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;

    void Update();

    SCRIPT_STATICS(s_LatestFlash)

private:
    /// The only one that shines: for each further light at a time, the driver would stop to compile.
    static inline Ref<Light> s_LatestFlash;

    Ref<Light> m_Light;
    float m_FadeTime = 0, m_TimeLeft = 0;
};
