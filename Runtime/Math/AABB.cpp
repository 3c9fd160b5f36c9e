#include "Runtime/Math/AABB.h"

namespace Nuvak {

AABB TransformAABBByMatrix3x3(const AABB& box, const Matrix3x3f& matrix) {
    const Matrix3x3f absolute =
        Matrix3x3f::FromColumns(Abs(matrix.GetColumn(0)), Abs(matrix.GetColumn(1)), Abs(matrix.GetColumn(2)));
    return {matrix * box.center, absolute * box.extent};
}

AABB TransformAABBByMatrix4x4(const AABB& box, const Matrix4x4f& matrix) {
    AABB result = TransformAABBByMatrix3x3(box, Matrix3x3f::FromMatrix4x4(matrix));
    result.center += matrix.GetTranslation();
    return result;
}

AABB TransformAABBByPositionRotation(const AABB& box, const Vector3f& position, const Quaternionf& rotation) {
    AABB result = TransformAABBByMatrix3x3(box, QuaternionToMatrix3x3(rotation));
    result.center += position;
    return result;
}

AABB InverseTransformAABBByPositionRotation(const AABB& box, const Vector3f& position, const Quaternionf& rotation) {
    return TransformAABBByMatrix3x3({box.center - position, box.extent}, QuaternionToMatrix3x3(Conjugate(rotation)));
}

float SqrDistancePointToAABB(const Vector3f& point, const AABB& box) {
    return Max(Abs(point - box.center) - box.extent, Vector3f::kZero).LengthSquared();
}

Vector3f ClosestPointInAABB(const Vector3f& point, const AABB& box, float& sqrDistance) {
    sqrDistance = SqrDistancePointToAABB(point, box);
    if (sqrDistance == 0) return point;
    return box.center + Max(-box.extent, Min(point - box.center, box.extent));
}

bool AABBIntersectsSphere(const AABB& box, const Sphere& sphere) {
    return SqrDistancePointToAABB(sphere.center, box) < sphere.radius * sphere.radius;
}

bool AABBsOverlap(const AABB& a, const AABB& b) {
    const Vector3f distance = Abs(b.center - a.center);
    const Vector3f reach = a.extent + b.extent;
    return distance.x < reach.x && distance.y < reach.y && distance.z < reach.z;
}

} // namespace Nuvak
