#pragma once

#include "Game/GameState.h"

/// Of the outline at an x; nothing beyond its ends.
inline std::optional<float> FindGroundHeight(float x) {
    const auto after = std::ranges::upper_bound(GameState::GroundPoints, x, {}, &Vector3::x);
    if (after == GameState::GroundPoints.begin() || after == GameState::GroundPoints.end()) return std::nullopt;
    const Vector3 before = after[-1];
    return Mathf::Lerp(before.y, after->y, (x - before.x) / (after->x - before.x));
}

/// The land goes on behind the outline's ends, at their height.
inline float FindLandHeight(float x) {
    const ScriptArray<Vector3>& track = GameState::GroundPoints;
    return FindGroundHeight(x).value_or(x < track[0].x ? track[0].y : track.back().y);
}
