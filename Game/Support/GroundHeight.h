#pragma once

#include "Game/GameState.h"

/// Of the outline at an x; nothing beyond its ends.
inline std::optional<float> FindGroundHeight(float x) {
    const auto after = std::ranges::upper_bound(GameState::GroundPoints, x, {}, &Vector3::x);
    if (after == GameState::GroundPoints.begin() || after == GameState::GroundPoints.end()) return std::nullopt;
    const Vector3 before = after[-1];
    return Mathf::Lerp(before.y, after->y, (x - before.x) / (after->x - before.x));
}
