// How a bike comes and goes, in a ride and in the editor.
#pragma once

#include "Game/GameTexts.h"
#include "NuvakEngine/NuvakEngine.h"

/// From the start marker to where the bike stands.
inline constexpr Vector3 kBikeFromStart = {-100, 2, 0};

/// With what a crash has left of it. At once, so that nobody who looks for the bike in this frame finds the old one.
inline void DestroyBike(const Ref<GameObject>& bike) {
    Script::DestroyImmediate(bike);
    Script::DestroyImmediate(Script::Find(GameTexts::kFallenRider));
    Script::DestroyImmediate(Script::Find(GameTexts::kWreck));
}
