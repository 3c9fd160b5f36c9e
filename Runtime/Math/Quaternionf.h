// Rotations. The scalar part w comes last, and a * b turns by b first.
//
// Euler angles (x, y, z) mean a turn about z, then x, then y, in radians.
#pragma once

#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

struct Quaternionf {
    float x = 0, y = 0, z = 0, w = 1;

    static const Quaternionf kIdentity;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(x, "x");
        transfer.Transfer(y, "y");
        transfer.Transfer(z, "z");
        transfer.Transfer(w, "w");
    }

    float Length() const { return std::sqrt(x * x + y * y + z * z + w * w); }

    constexpr Quaternionf operator-() const { return {-x, -y, -z, -w}; }
    constexpr bool operator==(const Quaternionf&) const = default;
};

inline constexpr Quaternionf Quaternionf::kIdentity{0, 0, 0, 1};

constexpr Quaternionf operator+(const Quaternionf& a, const Quaternionf& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Quaternionf operator-(const Quaternionf& a, const Quaternionf& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Quaternionf operator*(const Quaternionf& q, float s) { return {q.x * s, q.y * s, q.z * s, q.w * s}; }

constexpr Quaternionf operator*(const Quaternionf& a, const Quaternionf& b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
constexpr Quaternionf& operator*=(Quaternionf& a, const Quaternionf& b) { return a = a * b; }

/// The rotation matrix of a unit quaternion.
constexpr Matrix3x3f QuaternionToMatrix3x3(const Quaternionf& q) {
    const float x = q.x * 2, y = q.y * 2, z = q.z * 2;
    const float xx = q.x * x, yy = q.y * y, zz = q.z * z;
    const float xy = q.x * y, xz = q.x * z, yz = q.y * z;
    const float wx = q.w * x, wy = q.w * y, wz = q.w * z;
    return Matrix3x3f::FromRows({1 - (yy + zz), xy - wz, xz + wy}, {xy + wz, 1 - (xx + zz), yz - wx},
                                {xz - wy, yz + wx, 1 - (xx + yy)});
}
Matrix4x4f QuaternionToMatrix4x4(const Quaternionf& q);

/// The vector turned by a unit quaternion.
constexpr Vector3f operator*(const Quaternionf& q, const Vector3f& v) { return QuaternionToMatrix3x3(q) * v; }

constexpr float Dot(const Quaternionf& a, const Quaternionf& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

/// The inverse of a unit quaternion.
constexpr Quaternionf Conjugate(const Quaternionf& q) { return {-q.x, -q.y, -q.z, q.w}; }

inline Quaternionf Normalize(const Quaternionf& q) {
    const float length = q.Length();
    return {q.x / length, q.y / length, q.z / length, q.w / length};
}
/// The identity for a quaternion shorter than the epsilon.
inline Quaternionf NormalizeSafe(const Quaternionf& q) {
    return q.Length() < kMathEpsilon ? Quaternionf::kIdentity : Normalize(q);
}

// Both take the shorter way round.
Quaternionf Lerp(const Quaternionf& a, const Quaternionf& b, float t);
Quaternionf Slerp(const Quaternionf& a, const Quaternionf& b, float t);

Quaternionf AxisAngleToQuaternion(const Vector3f& unitAxis, float radians);
Quaternionf EulerToQuaternion(const Vector3f& radians);
Vector3f QuaternionToEuler(const Quaternionf& q);

/// The unit quaternion of a rotation matrix.
Quaternionf Matrix3x3ToQuaternion(const Matrix3x3f& m);

/// The rotation that takes one unit vector onto another.
Quaternionf FromToRotationQuaternion(const Vector3f& from, const Vector3f& to);
/// The same for vectors of any length; the identity when one has none.
Quaternionf FromToRotationQuaternionSafe(const Vector3f& from, const Vector3f& to);

/// The rotation whose z axis is `view` and whose y axis leans towards `up`. False, with `result` untouched, when the
/// two don't say one.
bool LookRotation(const Vector3f& view, const Vector3f& up, Quaternionf& result);

} // namespace Nuvak
