// Normals of triangles and of the vertices between them.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Nuvak {

/// As long as twice the triangle's area.
constexpr Vector3f CalculateFaceNormal(const Vector3f& a, const Vector3f& b, const Vector3f& c) {
    return Cross(b - a, c - a);
}

/// The mean direction of the triangles around each vertex, in which large ones weigh more. A vertex without a triangle
/// of any area has the zero vector.
std::vector<Vector3f> CalculateVertexNormals(std::span<const Vector3f> vertices, std::span<const uint32_t> triangles);

/// 0 for 0, without any tolerance.
inline float InvSqrtOrZero(float value) { return value == 0 ? 0 : 1 / std::sqrt(value); }
inline Vector3f NormalizeOrZero(const Vector3f& v) { return v * InvSqrtOrZero(v.LengthSquared()); }

} // namespace Nuvak
