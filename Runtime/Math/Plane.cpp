#include "Runtime/Math/Plane.h"

#include <algorithm>

bool AABBInsidePlanes(const AABB& box, std::span<const Plane> planes) {
    return std::ranges::none_of(planes, [&](const Plane& plane) {
        return plane.DistanceTo(box.center) + Dot(Abs(plane.normal), box.extent) < 0;
    });
}
