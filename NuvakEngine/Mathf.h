#pragma once

#include "NuvakEngine/Convert.h"
#include "Runtime/Math/Color.h"
#include "Runtime/Math/Quaternionf.h"

#include <cmath>
#include <concepts>

namespace Nuvak {

/// Angles are radians.
namespace Mathf {

inline float Abs(float value) { return std::abs(value); }
inline float Sin(float angle) { return std::sin(angle); }
inline float Cos(float angle) { return std::cos(angle); }
inline float Tan(float angle) { return std::tan(angle); }
inline float Atan(float value) { return std::atan(value); }
inline float Atan2(float y, float x) { return std::atan2(y, x); }
inline float Pow(float base, float exponent) { return std::pow(base, exponent); }

// The first value says whether these work on floats or on ints, but Max(0, 0.5f) is 0.5f.
template <class T> constexpr T Min(T a, std::type_identity_t<T> b) { return a < b ? a : b; }
template <class T> constexpr T Max(T a, std::type_identity_t<T> b) { return b >= a ? b : a; }
template <std::integral A, std::floating_point B> constexpr B Min(A a, B b) { return Min(static_cast<B>(a), b); }
template <std::integral A, std::floating_point B> constexpr B Max(A a, B b) { return Max(static_cast<B>(a), b); }
/// The bounds may be the wrong way round: the lower one is tried first.
template <class T> constexpr T Clamp(T value, std::type_identity_t<T> min, std::type_identity_t<T> max) {
    return value < min ? min : value > max ? max : value;
}
using Nuvak::ClampToUnitRange;

/// 1 for 0.
constexpr float Sign(float value) { return value >= 0 ? 1.0f : -1.0f; }
inline float Floor(float value) { return std::floor(value); }
inline int FloorToInteger(float value) { return Convert::ToInteger(Floor(value)); }
/// Halves go to the even number.
inline float Round(float value) { return std::nearbyint(value); }

/// Of floats, vectors, rotations and colours. Unlike the engine's own, these don't go beyond their ends.
inline float Lerp(float a, float b, float t) { return Nuvak::Lerp(a, b, ClampToUnitRange(t)); }
template <class T>
requires std::is_class_v<T> T Lerp(const T& a, const T& b, float t) { return Nuvak::Lerp(a, b, ClampToUnitRange(t)); }
inline Quaternionf Slerp(const Quaternionf& a, const Quaternionf& b, float t) {
    return Nuvak::Slerp(a, b, ClampToUnitRange(t));
}

} // namespace Mathf

} // namespace Nuvak
