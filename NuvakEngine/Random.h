#pragma once

#include "Runtime/Math/Vector3f.h"

#include <concepts>

namespace Nuvak {

/// One generator for all scripts. Its seed is the time of day, so a driven run always gets the same numbers.
namespace Random {

/// From 0 to 1, both included.
float GetValue();
/// Both ends included.
float Range(float a, float b);
template <class A, class B>
requires std::floating_point<A> || std::floating_point<B>
float Range(A a, B b) {
    return Range(static_cast<float>(a), static_cast<float>(b)); // Range(1, 2.5f)
}
/// Without `b`.
int Range(int a, int b);

Vector3f GetOnUnitSphere();
Vector3f GetInsideUnitSphere();
Vector2f GetPointInUnitCircle();

} // namespace Random

} // namespace Nuvak
