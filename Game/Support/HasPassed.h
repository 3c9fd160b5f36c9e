#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Whether more than some seconds of the game have passed since a time. The later it is, the more times are rounded:
/// without some tolerance a ride would go another way for having begun at another time.
inline bool HasPassed(float seconds, float since) {
    constexpr float kRounding = 0.005f; // a quarter of a fixed step
    return Time::GetTime() - since > seconds + kRounding;
}
