// Column vectors: M * v maps v, and A * B maps by B first. Elements are stored column by column, so that the
// translation stands in elements 12 to 14.
#pragma once

#include "Runtime/Math/Float4.h"
#include "Runtime/Math/Vector3f.h"

#include <cstddef>

namespace Nuvak {

struct Matrix3x3f;
struct Quaternionf;

struct Matrix4x4f {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        // Stored row by row.
        static constexpr const char* kNames[16] = {"e00", "e01", "e02", "e03", "e10", "e11", "e12", "e13",
                                                   "e20", "e21", "e22", "e23", "e30", "e31", "e32", "e33"};
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                transfer.Transfer((*this)(row, column), kNames[row * 4 + column]);
    }

    constexpr float& operator()(int row, int column) { return m[column * 4 + row]; }
    constexpr float operator()(int row, int column) const { return m[column * 4 + row]; }

    /// One of the three axes, or the translation.
    constexpr Vector3f GetColumn(int column) const { return {m[column * 4], m[column * 4 + 1], m[column * 4 + 2]}; }
    constexpr Vector3f GetTranslation() const { return GetColumn(3); }

    /// Changes the translation only.
    constexpr Matrix4x4f& SetPosition(const Vector3f& position) {
        m[12] = position.x, m[13] = position.y, m[14] = position.z;
        return *this;
    }

    static Matrix4x4f FromMatrix3x3(const Matrix3x3f& matrix);

    // The setters replace the whole matrix and return it: `const auto pose = Matrix4x4f().SetTR(position, rotation);`.
    constexpr Matrix4x4f& SetIdentity() { return *this = {}; }
    constexpr Matrix4x4f& SetTranslate(const Vector3f& position) { return SetIdentity().SetPosition(position); }
    constexpr Matrix4x4f& SetScale(const Vector3f& s) {
        return *this = {{s.x, 0, 0, 0, 0, s.y, 0, 0, 0, 0, s.z, 0, 0, 0, 0, 1}};
    }
    Matrix4x4f& SetTR(const Vector3f& position, const Quaternionf& rotation);
    Matrix4x4f& SetTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale);
    /// The inverse of SetTR's matrix.
    Matrix4x4f& SetTRInverse(const Vector3f& position, const Quaternionf& rotation);
    Matrix4x4f& SetOrtho(float left, float right, float bottom, float top, float near, float far);
    Matrix4x4f& SetPerspective(float verticalFieldOfViewInDegrees, float aspect, float near, float far);
    Matrix4x4f& SetPerspectiveCotan(float cotangent, float near, float far);

    /// Multiplies a translation or a scale to the right: it applies before what the matrix did.
    Matrix4x4f& Translate(const Vector3f& offset);
    Matrix4x4f& Scale(const Vector3f& scale);

    /// The point mapped and divided by its w. False, and zero, when w is as good as zero.
    bool ProjectPoint(const Vector3f& point, Vector3f& result) const;

    Matrix4x4f& operator*=(const Matrix4x4f& b);
    constexpr bool operator==(const Matrix4x4f&) const = default;
};

/// out = a * b, where out may be a or b. Every 4x4 product in the system goes through it, and each element sums in the
/// order of the columns of a, so that the same poses give the same bits everywhere.
inline void MultiplyMatrices4x4(const Matrix4x4f& a, const Matrix4x4f& b, Matrix4x4f& out) {
    const Float4 a0 = LoadFloat4(a.m), a1 = LoadFloat4(a.m + 4), a2 = LoadFloat4(a.m + 8), a3 = LoadFloat4(a.m + 12);
    const auto column = [&](const float* v) { return a0 * v[0] + a1 * v[1] + a2 * v[2] + a3 * v[3]; };
    const Float4 out0 = column(b.m), out1 = column(b.m + 4), out2 = column(b.m + 8), out3 = column(b.m + 12);
    StoreFloat4(out.m, out0);
    StoreFloat4(out.m + 4, out1);
    StoreFloat4(out.m + 8, out2);
    StoreFloat4(out.m + 12, out3);
}
/// out[i] = a[i] * b[i].
void MultiplyMatrixArray4x4(const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out, size_t count);
/// out[i] = base * a[i] * b[i].
void MultiplyMatrixArrayWithBase4x4(const Matrix4x4f& base, const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out,
                                    size_t count);

inline Matrix4x4f operator*(const Matrix4x4f& a, const Matrix4x4f& b) {
    Matrix4x4f product;
    MultiplyMatrices4x4(a, b, product);
    return product;
}
inline Matrix4x4f& Matrix4x4f::operator*=(const Matrix4x4f& b) {
    MultiplyMatrices4x4(*this, b, *this);
    return *this;
}

// The bottom row is taken as (0, 0, 0, 1).
constexpr Vector3f TransformPoint3x4(const Matrix4x4f& matrix, const Vector3f& point) {
    const auto& m = matrix.m;
    return {m[0] * point.x + m[4] * point.y + m[8] * point.z + m[12],
            m[1] * point.x + m[5] * point.y + m[9] * point.z + m[13],
            m[2] * point.x + m[6] * point.y + m[10] * point.z + m[14]};
}
constexpr Vector3f TransformDirection3x3(const Matrix4x4f& matrix, const Vector3f& direction) {
    const auto& m = matrix.m;
    return {m[0] * direction.x + m[4] * direction.y + m[8] * direction.z,
            m[1] * direction.x + m[5] * direction.y + m[9] * direction.z,
            m[2] * direction.x + m[6] * direction.y + m[10] * direction.z};
}
// `out` may be `in`.
void TransformPoints3x4(const Matrix4x4f& matrix, const Vector3f* in, Vector3f* out, size_t count);
void TransformDirections3x3(const Matrix4x4f& matrix, const Vector3f* in, Vector3f* out, size_t count);

/// False, and all zeros, when the matrix is singular. `destination` may be `source`.
bool InvertMatrix4x4(const Matrix4x4f& source, Matrix4x4f& destination);

/// Whether every element differs by less than `tolerance`.
bool MatricesEqualWithin(const Matrix4x4f& a, const Matrix4x4f& b, float tolerance);

} // namespace Nuvak
