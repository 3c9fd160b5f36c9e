// Column vectors: M * v maps v, and A * B maps by B first. Elements are stored column by column.
#pragma once

#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

struct Matrix4x4f;

struct Matrix3x3f {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    constexpr float& operator()(int row, int column) { return m[column * 3 + row]; }
    constexpr float operator()(int row, int column) const { return m[column * 3 + row]; }

    constexpr Vector3f GetColumn(int column) const { return {m[column * 3], m[column * 3 + 1], m[column * 3 + 2]}; }

    static constexpr Matrix3x3f FromColumns(const Vector3f& x, const Vector3f& y, const Vector3f& z) {
        return {{x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z}};
    }
    static constexpr Matrix3x3f FromRows(const Vector3f& x, const Vector3f& y, const Vector3f& z) {
        return {{x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z}};
    }
    /// The upper left of `matrix`.
    static Matrix3x3f FromMatrix4x4(const Matrix4x4f& matrix);

    // The setters replace the whole matrix and return it: `const auto scale = Matrix3x3f().SetScale(v);`.
    constexpr Matrix3x3f& SetIdentity() { return *this = {}; }
    constexpr Matrix3x3f& SetScale(const Vector3f& s) { return *this = {{s.x, 0, 0, 0, s.y, 0, 0, 0, s.z}}; }
    /// The rotation that takes one unit vector onto another.
    Matrix3x3f& SetFromToRotation(const Vector3f& from, const Vector3f& to);

    constexpr Matrix3x3f& Transpose() { return *this = FromRows(GetColumn(0), GetColumn(1), GetColumn(2)); }
    /// False, and all zeros, when the matrix is singular.
    bool Invert();
    /// What normals are mapped by.
    bool InvertTranspose();

    constexpr Matrix3x3f& operator*=(const Matrix3x3f& b);
    constexpr bool operator==(const Matrix3x3f&) const = default;
};

constexpr Vector3f operator*(const Matrix3x3f& a, const Vector3f& v) {
    return {a.m[0] * v.x + a.m[3] * v.y + a.m[6] * v.z, a.m[1] * v.x + a.m[4] * v.y + a.m[7] * v.z,
            a.m[2] * v.x + a.m[5] * v.y + a.m[8] * v.z};
}
constexpr Matrix3x3f operator*(const Matrix3x3f& a, const Matrix3x3f& b) {
    return Matrix3x3f::FromColumns(a * b.GetColumn(0), a * b.GetColumn(1), a * b.GetColumn(2));
}
constexpr Matrix3x3f& Matrix3x3f::operator*=(const Matrix3x3f& b) { return *this = *this * b; }

/// The Euler angles of a rotation matrix, in radians from 0 to a full turn. False when x is straight up or down, where
/// z is 0 and y holds the whole turn.
bool Matrix3x3ToEuler(const Matrix3x3f& rotation, Vector3f& radians);

/// Brings each angle that lies up to one turn outside into the range from 0 to a full turn.
void WrapEulerAngles(Vector3f& radians);

/// The rotation whose z axis is `view` and whose y axis leans towards `up`. False, with `result` untouched, when the
/// two don't say one.
bool LookRotationToMatrix(const Vector3f& view, const Vector3f& up, Matrix3x3f& result);

} // namespace Nuvak
