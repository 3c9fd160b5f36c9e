#include "Runtime/Math/Plane.h"

#include <algorithm>

namespace Nuvak {

bool AABBInsidePlanes(const AABB& box, std::span<const Plane> planes) {
    return std::ranges::none_of(planes, [&](const Plane& plane) {
        return plane.DistanceTo(box.center) + Dot(Abs(plane.normal), box.extent) < 0;
    });
}

Frustum ExtractProjectionPlanes(const Matrix4x4f& toClip) {
    const auto plane = [&](int row, float sign) {
        const auto element = [&](int column) { return toClip(3, column) + sign * toClip(row, column); };
        const Vector3f normal = {element(0), element(1), element(2)};
        const float scale = 1 / normal.Length();
        return Plane{normal * scale, element(3) * scale};
    };
    return {plane(0, 1), plane(0, -1), plane(1, 1), plane(1, -1), plane(2, 1), plane(2, -1)};
}

} // namespace Nuvak
