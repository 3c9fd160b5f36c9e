#pragma once

#include "Game/GameState.h"
#include "NuvakEngine/Rendering.h"

/// Lights a scene with a level as GameState::LightsAndShadows says: by the sun alone, which casts no shadows.
inline void ApplyLightsAndShadows(Light& fillLight, Light& sunlight) {
    if (!GameState::LightsAndShadows) return;
    fillLight.SetEnabled(false);
    sunlight.SetShadows(kShadowsNone);
}
