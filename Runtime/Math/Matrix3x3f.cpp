#include "Runtime/Math/Matrix3x3f.h"

#include "Runtime/Math/Matrix4x4f.h"

#include <algorithm>

namespace Nuvak {

Matrix3x3f Matrix3x3f::FromMatrix4x4(const Matrix4x4f& matrix) {
    return FromColumns(matrix.GetColumn(0), matrix.GetColumn(1), matrix.GetColumn(2));
}

Matrix3x3f& Matrix3x3f::SetFromToRotation(const Vector3f& from, const Vector3f& to) {
    // T. Moeller and J. F. Hughes, "Efficiently Building a Matrix to Rotate One Vector to Another", 1999.
    constexpr double kParallel = 0.999999;
    const float cosine = Dot(from, to);
    if (cosine > kParallel) return SetIdentity();

    if (cosine < -kParallel) {
        // Half a turn about any axis perpendicular to `from`.
        Vector3f left = {0, from.z, -from.y};
        if (left.LengthSquared() < 1e-6) left = {-from.z, 0, from.x};
        left = Normalize(left);
        const Vector3f up = Cross(left, from);
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                (*this)(row, column) = up[row] * up[column] - from[row] * from[column] - left[row] * left[column];
        return *this;
    }

    const Vector3f v = Cross(from, to);
    const float h = (1 - cosine) / Dot(v, v);
    return *this = FromRows({cosine + h * v.x * v.x, h * v.x * v.y - v.z, h * v.x * v.z + v.y},
                            {h * v.x * v.y + v.z, cosine + h * v.y * v.y, h * v.y * v.z - v.x},
                            {h * v.x * v.z - v.y, h * v.y * v.z + v.x, cosine + h * v.z * v.z});
}

/// Whether all points land on a plane, although rounding may leave the matrix a tiny determinant.
static bool IsFlat(const Matrix3x3f& matrix) {
    const Vector3f x = Normalize(matrix.GetColumn(0)), y = Normalize(matrix.GetColumn(1));
    return std::abs(Dot(Cross(x, y), Normalize(matrix.GetColumn(2)))) < kMathEpsilon;
}

bool Matrix3x3f::Invert() {
    if (IsFlat(*this)) {
        *this = {.m = {}};
        return false;
    }
    Matrix4x4f inverse;
    const bool isRegular = InvertMatrix4x4(Matrix4x4f::FromMatrix3x3(*this), inverse);
    *this = FromMatrix4x4(inverse);
    return isRegular;
}

bool Matrix3x3f::InvertTranspose() {
    const Vector3f x = GetColumn(0), y = GetColumn(1), z = GetColumn(2);
    if (Invert()) {
        Transpose();
        return true;
    }
    // The cofactors are the inverse transpose but for a factor, and always exist: normals stand upright on the plane.
    *this = FromColumns(Cross(y, z), Cross(z, x), Cross(x, y));
    const auto [least, greatest] = std::ranges::minmax(m);
    const float size = std::max(-least, greatest);
    if (size > 0)
        for (float& value : m) value /= size;
    return false;
}

bool Matrix3x3ToEuler(const Matrix3x3f& m, Vector3f& radians) {
    constexpr float kPole = 0.999f;
    const float sine = -m(1, 2);
    const bool isUnique = std::abs(sine) < kPole;
    if (isUnique)
        radians = {std::asin(sine), std::atan2(m(0, 2), m(2, 2)), std::atan2(m(1, 0), m(1, 1))};
    else if (sine > 0)
        radians = {kPi / 2, std::atan2(m(0, 1), m(0, 0)), 0};
    else
        radians = {-kPi / 2, std::atan2(-m(0, 1), m(0, 0)), 0};
    WrapEulerAngles(radians);
    return isUnique;
}

void WrapEulerAngles(Vector3f& radians) {
    // The margin keeps angles that are zero but for rounding from becoming a full turn.
    constexpr float kFullTurn = 2 * kPi;
    for (int axis = 0; axis < 3; ++axis) {
        float& angle = radians[axis];
        if (angle < -1e-4f)
            angle += kFullTurn;
        else if (angle > 6.2830853f)
            angle -= kFullTurn;
    }
}

bool LookRotationToMatrix(const Vector3f& view, const Vector3f& up, Matrix3x3f& result) {
    const float viewLength = view.Length();
    if (viewLength < kMathEpsilon) return false;
    const Vector3f z = view / viewLength;

    Vector3f x = Cross(up, z);
    const float xLength = x.Length();
    if (xLength < kMathEpsilon) return false;
    x /= xLength;

    const Vector3f y = Cross(z, x);
    if (!(std::abs(y.LengthSquared() - 1) < 1e-6f)) return false;
    result = Matrix3x3f::FromColumns(x, y, z);
    return true;
}

} // namespace Nuvak
