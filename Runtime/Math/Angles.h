// Angles as people write them, in degrees.
#pragma once

#include "Runtime/Math/Quaternionf.h"

namespace Nuvak {

/// A turn about z, then x, then y.
inline Quaternionf EulerDegreesToQuaternion(const Vector3f& degrees) {
    return EulerToQuaternion({DegreesToRadians(degrees.x), DegreesToRadians(degrees.y), DegreesToRadians(degrees.z)});
}

/// Each from 0 to 360.
inline Vector3f QuaternionToEulerDegrees(const Quaternionf& rotation) {
    const Vector3f radians = QuaternionToEuler(NormalizeSafe(rotation));
    return {RadiansToDegrees(radians.x), RadiansToDegrees(radians.y), RadiansToDegrees(radians.z)};
}

/// Between two directions, from 0 to 180; 0 when one of them has no length.
inline float Angle(const Vector3f& a, const Vector3f& b) {
    if (a.Length() <= kMathEpsilon || b.Length() <= kMathEpsilon) return 0;
    return RadiansToDegrees(std::acos(std::clamp(Dot(Normalize(a), Normalize(b)), -1.0f, 1.0f)));
}

} // namespace Nuvak
