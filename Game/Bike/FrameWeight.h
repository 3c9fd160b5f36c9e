#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Drive and lean push for one fixed step of each frame, as hard as thirty frames a second need. This is how much
/// harder they push in a longer frame, so that a slow machine doesn't have a weak bike.
inline float GetFrameWeight() {
    constexpr float kUsualFrame = 0.2f;       // game seconds
    constexpr float kMostUsualWeight = 1.07f; // a frame that is about on time counts as just so
    const float weight = Time::GetDeltaTime() / kUsualFrame;
    return weight > kMostUsualWeight ? weight : 1;
}
