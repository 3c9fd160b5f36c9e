#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/Math/Vector3f.h"

#include <array>
#include <span>

namespace Nuvak {

/// A point is in front when its distance is not negative.
struct Plane {
    Vector3f normal;
    float d = 0;

    constexpr float DistanceTo(const Vector3f& point) const { return Dot(normal, point) + d; }
};

/// False when the box lies wholly behind one of the planes. So a box outside a frustum, near one of its edges, may
/// count as inside.
bool AABBInsidePlanes(const AABB& box, std::span<const Plane> planes);
inline bool AABBInsideFrustum(const AABB& box, std::span<const Plane, 6> planes) {
    return AABBInsidePlanes(box, planes);
}

/// Left, right, bottom, top, near and far, all facing inwards.
using Frustum = std::array<Plane, 6>;
/// The planes around what a matrix maps into clip space.
Frustum ExtractProjectionPlanes(const Matrix4x4f& toClip);

} // namespace Nuvak
