// Constants and small functions on single floats that the math types share.
#pragma once

#include <algorithm>
#include <limits>

namespace Nuvak {

inline constexpr float kPi = 3.1415927f;
inline constexpr float kInfinity = std::numeric_limits<float>::infinity();

/// Lengths below it count as zero in every operation that is safe to call with any value.
inline constexpr float kMathEpsilon = 1e-5f;

// In these steps, so that the results agree to the last bit with angles that were stored.
constexpr float DegreesToRadians(float degrees) { return (degrees / 360 + degrees / 360) * kPi; }
constexpr float RadiansToDegrees(float radians) { return radians * 0.5f / kPi * 360; }

constexpr float ClampToUnitRange(float value) { return std::clamp(value, 0.0f, 1.0f); }
constexpr float Lerp(float a, float b, float t) { return a + (b - a) * t; }

} // namespace Nuvak
