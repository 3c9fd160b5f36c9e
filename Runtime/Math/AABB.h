// Axis-aligned boxes, by centre and extent for tests and transforms, by corners for growing, and their tests.
#pragma once

#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

struct MinMaxAABB;

/// The box from center - extent to center + extent.
struct AABB {
    Vector3f center, extent;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(center, "m_Center");
        transfer.Transfer(extent, "m_Extent");
    }

    constexpr Vector3f GetMin() const { return center - extent; }
    constexpr Vector3f GetMax() const { return center + extent; }

    constexpr void Encapsulate(const Vector3f& point);

    constexpr bool operator==(const AABB&) const = default;
};

/// Starts empty.
struct MinMaxAABB {
    Vector3f min = Vector3f::kInfinite;
    Vector3f max = -Vector3f::kInfinite;

    constexpr MinMaxAABB() = default;
    constexpr MinMaxAABB(const Vector3f& min, const Vector3f& max) : min(min), max(max) {}
    explicit constexpr MinMaxAABB(const AABB& box) : min(box.GetMin()), max(box.GetMax()) {}

    /// The box must not be empty.
    constexpr AABB ToAABB() const { return {(max + min) * 0.5f, (max - min) * 0.5f}; }

    constexpr void Encapsulate(const Vector3f& point) {
        min = Min(min, point);
        max = Max(max, point);
    }
    constexpr void EncapsulateAABB(const AABB& box) {
        Encapsulate(box.GetMin());
        Encapsulate(box.GetMax());
    }
};

constexpr void AABB::Encapsulate(const Vector3f& point) {
    MinMaxAABB grown(*this);
    grown.Encapsulate(point);
    *this = grown.ToAABB();
}

struct Sphere {
    Vector3f center;
    float radius = 0;
};

// The smallest box around the transformed box.
AABB TransformAABBByMatrix3x3(const AABB& box, const Matrix3x3f& matrix);
/// The bottom row is taken as (0, 0, 0, 1).
AABB TransformAABBByMatrix4x4(const AABB& box, const Matrix4x4f& matrix);
AABB TransformAABBByPositionRotation(const AABB& box, const Vector3f& position, const Quaternionf& rotation);
/// Brings a box from the space of the world into that of the pose.
AABB InverseTransformAABBByPositionRotation(const AABB& box, const Vector3f& position, const Quaternionf& rotation);

/// Zero for a point in the box.
float SqrDistancePointToAABB(const Vector3f& point, const AABB& box);
/// The point of the box nearest to `point`, which is the point itself when it lies inside.
Vector3f ClosestPointInAABB(const Vector3f& point, const AABB& box, float& sqrDistance);

// What only touches doesn't overlap.
bool AABBIntersectsSphere(const AABB& box, const Sphere& sphere);
bool AABBsOverlap(const AABB& a, const AABB& b);

} // namespace Nuvak
