#include "Runtime/Math/Matrix4x4f.h"

#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Math/Quaternionf.h"

#include <utility>

namespace Nuvak {

static Matrix4x4f FromAxes(const Vector3f& x, const Vector3f& y, const Vector3f& z, const Vector3f& position) {
    return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, position.x, position.y, position.z, 1}};
}

Matrix4x4f Matrix4x4f::FromMatrix3x3(const Matrix3x3f& matrix) {
    return FromAxes(matrix.GetColumn(0), matrix.GetColumn(1), matrix.GetColumn(2), Vector3f::kZero);
}

Matrix4x4f& Matrix4x4f::SetTR(const Vector3f& position, const Quaternionf& rotation) {
    return *this = FromMatrix3x3(QuaternionToMatrix3x3(rotation)).SetPosition(position);
}

Matrix4x4f& Matrix4x4f::SetTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale) {
    const Matrix3x3f axes = QuaternionToMatrix3x3(rotation);
    return *this = FromAxes(axes.GetColumn(0) * scale.x, axes.GetColumn(1) * scale.y, axes.GetColumn(2) * scale.z,
                            position);
}

Matrix4x4f& Matrix4x4f::SetTRInverse(const Vector3f& position, const Quaternionf& rotation) {
    const Matrix3x3f inverseRotation = QuaternionToMatrix3x3(Conjugate(rotation));
    return *this = FromMatrix3x3(inverseRotation).SetPosition(inverseRotation * -position);
}

Matrix4x4f& Matrix4x4f::SetOrtho(float left, float right, float bottom, float top, float near, float far) {
    SetScale({2 / (right - left), 2 / (top - bottom), -2 / (far - near)});
    return SetPosition(
        {-(right + left) / (right - left), -(top + bottom) / (top - bottom), -(far + near) / (far - near)});
}

Matrix4x4f& Matrix4x4f::SetPerspective(float verticalFieldOfViewInDegrees, float aspect, float near, float far) {
    const float halfAngle = DegreesToRadians(verticalFieldOfViewInDegrees * 0.5f);
    SetPerspectiveCotan(std::cos(halfAngle) / std::sin(halfAngle), near, far);
    (*this)(0, 0) /= aspect;
    return *this;
}

Matrix4x4f& Matrix4x4f::SetPerspectiveCotan(float cotangent, float near, float far) {
    SetScale({cotangent, cotangent, (far + near) / (near - far)});
    (*this)(2, 3) = 2 * near * far / (near - far);
    (*this)(3, 2) = -1;
    (*this)(3, 3) = 0;
    return *this;
}

Matrix4x4f& Matrix4x4f::Translate(const Vector3f& offset) {
    for (int row = 0; row < 4; ++row) m[12 + row] += m[row] * offset.x + m[4 + row] * offset.y + m[8 + row] * offset.z;
    return *this;
}

Matrix4x4f& Matrix4x4f::Scale(const Vector3f& scale) {
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 4; ++row) (*this)(row, column) *= scale[column];
    return *this;
}

bool Matrix4x4f::ProjectPoint(const Vector3f& point, Vector3f& result) const {
    const float w = m[3] * point.x + m[7] * point.y + m[11] * point.z + m[15];
    const bool hasImage = std::abs(w) > 1e-7f;
    result = hasImage ? TransformPoint3x4(*this, point) / w : Vector3f::kZero;
    return hasImage;
}

void MultiplyMatrixArray4x4(const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out, size_t count) {
    for (size_t i = 0; i < count; ++i) MultiplyMatrices4x4(a[i], b[i], out[i]);
}

void MultiplyMatrixArrayWithBase4x4(const Matrix4x4f& base, const Matrix4x4f* a, const Matrix4x4f* b, Matrix4x4f* out,
                                    size_t count) {
    for (size_t i = 0; i < count; ++i) out[i] = base * a[i] * b[i];
}

void TransformPoints3x4(const Matrix4x4f& matrix, const Vector3f* in, Vector3f* out, size_t count) {
    const Matrix4x4f held = matrix; // may lie in `out`
    for (size_t i = 0; i < count; ++i) out[i] = TransformPoint3x4(held, in[i]);
}

void TransformDirections3x3(const Matrix4x4f& matrix, const Vector3f* in, Vector3f* out, size_t count) {
    const Matrix4x4f held = matrix;
    for (size_t i = 0; i < count; ++i) out[i] = TransformDirection3x3(held, in[i]);
}

bool InvertMatrix4x4(const Matrix4x4f& source, Matrix4x4f& destination) {
    // Gauss-Jordan elimination of [source | identity] with the largest pivot of each column.
    struct Row {
        Float4 left, right;
    };
    Row rows[4];
    for (int row = 0; row < 4; ++row) {
        rows[row].left = Float4{source(row, 0), source(row, 1), source(row, 2), source(row, 3)};
        rows[row].right = Float4{};
        rows[row].right[row] = 1;
    }

    for (int column = 0; column < 4; ++column) {
        int best = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(rows[row].left[column]) > std::abs(rows[best].left[column])) best = row;
        std::swap(rows[column], rows[best]);

        const Row pivotRow = rows[column];
        const float pivot = pivotRow.left[column];
        if (pivot == 0) {
            destination = {.m = {}};
            return false;
        }
        rows[column] = {pivotRow.left / pivot, pivotRow.right / pivot};
        for (int row = 0; row < 4; ++row) {
            const float factor = rows[row].left[column];
            if (row == column || factor == 0) continue;
            rows[row].left -= rows[column].left * factor;
            rows[row].right -= rows[column].right * factor;
        }
    }

    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) destination(row, column) = rows[row].right[column];
    return true;
}

bool MatricesEqualWithin(const Matrix4x4f& a, const Matrix4x4f& b, float tolerance) {
    for (int i = 0; i < 16; ++i)
        if (!(std::abs(a.m[i] - b.m[i]) < tolerance)) return false;
    return true;
}

} // namespace Nuvak
