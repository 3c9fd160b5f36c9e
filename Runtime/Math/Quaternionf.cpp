#include "Runtime/Math/Quaternionf.h"

namespace Nuvak {

Quaternionf Lerp(const Quaternionf& a, const Quaternionf& b, float t) {
    const Quaternionf near = Dot(a, b) < 0 ? -b : b;
    return Normalize(a + (near - a) * t);
}

Quaternionf Slerp(const Quaternionf& a, const Quaternionf& b, float t) {
    const float dot = Dot(a, b);
    const Quaternionf near = dot < 0 ? -b : b;
    const float cosine = std::abs(dot);
    if (cosine >= 0.95f) return Lerp(a, near, t);

    const float angle = std::acos(cosine);
    return (near * std::sin(angle * t) + a * std::sin(angle * (1 - t))) * (1 / std::sin(angle));
}

Quaternionf AxisAngleToQuaternion(const Vector3f& unitAxis, float radians) {
    const Vector3f v = unitAxis * std::sin(radians * 0.5f);
    return {v.x, v.y, v.z, std::cos(radians * 0.5f)};
}

Quaternionf EulerToQuaternion(const Vector3f& radians) {
    return AxisAngleToQuaternion(Vector3f::kUp, radians.y) * AxisAngleToQuaternion(Vector3f::kRight, radians.x) *
           AxisAngleToQuaternion(Vector3f::kForward, radians.z);
}

Vector3f QuaternionToEuler(const Quaternionf& q) {
    Vector3f radians;
    Matrix3x3ToEuler(QuaternionToMatrix3x3(q), radians);
    return radians;
}

Matrix4x4f QuaternionToMatrix4x4(const Quaternionf& q) { return Matrix4x4f::FromMatrix3x3(QuaternionToMatrix3x3(q)); }

Quaternionf Matrix3x3ToQuaternion(const Matrix3x3f& m) {
    const float trace = m(0, 0) + m(1, 1) + m(2, 2);
    if (trace > 0) {
        const float root = std::sqrt(trace + 1);
        const float s = 0.5f / root;
        return Normalize(
            Quaternionf{(m(2, 1) - m(1, 2)) * s, (m(0, 2) - m(2, 0)) * s, (m(1, 0) - m(0, 1)) * s, root * 0.5f});
    }

    // Start from the largest of x, y and z, since the others are divided by it.
    int i = m(1, 1) > m(0, 0) ? 1 : 0;
    if (m(2, 2) > m(i, i)) i = 2;
    const int j = (i + 1) % 3;
    const int k = (j + 1) % 3;
    const float root = std::sqrt(m(i, i) - m(j, j) - m(k, k) + 1);
    const float s = 0.5f / root;
    Vector3f v;
    v[i] = root * 0.5f;
    v[j] = (m(j, i) + m(i, j)) * s;
    v[k] = (m(k, i) + m(i, k)) * s;
    return Normalize(Quaternionf{v.x, v.y, v.z, (m(k, j) - m(j, k)) * s});
}

Quaternionf FromToRotationQuaternion(const Vector3f& from, const Vector3f& to) {
    return Matrix3x3ToQuaternion(Matrix3x3f().SetFromToRotation(from, to));
}

Quaternionf FromToRotationQuaternionSafe(const Vector3f& from, const Vector3f& to) {
    if (from.Length() < kMathEpsilon || to.Length() < kMathEpsilon) return Quaternionf::kIdentity;
    return FromToRotationQuaternion(Normalize(from), Normalize(to));
}

bool LookRotation(const Vector3f& view, const Vector3f& up, Quaternionf& result) {
    Matrix3x3f matrix;
    if (!LookRotationToMatrix(view, up, matrix)) return false;
    result = Matrix3x3ToQuaternion(matrix);
    return true;
}

} // namespace Nuvak
