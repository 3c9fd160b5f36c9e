#pragma once

#include "Game/GameState.h"
#include "NuvakEngine/Rendering.h"

/// Lights a scene with a level as GameState::PlainLight says: by the sun alone, which casts no shadows.
inline void ApplyLightsAndShadows(Light& fillLight, Light& sunlight) {
    if (!GameState::PlainLight) return;
    fillLight.SetEnabled(false);
    sunlight.SetShadows(kShadowsNone);
}
