#pragma once

#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

/// Seconds of the game, which run as fast as the time scale says. In "FixedUpdate" they are those of the fixed step.
namespace Time {

inline float GetTime() { return static_cast<float>(GetTimeManager().GetTime()); }
/// How long the last frame took.
inline float GetDeltaTime() { return GetTimeManager().GetDeltaTime(); }

inline float GetTimeScale() { return GetTimeManager().GetTimeScale(); }
inline void SetTimeScale(float scale) { GetTimeManager().SetTimeScale(scale); }

/// Seconds of the world outside.
inline float GetRealtimeSinceStartup() { return static_cast<float>(GetTimeManager().GetRealtimeSinceStartup()); }

} // namespace Time

} // namespace Nuvak
