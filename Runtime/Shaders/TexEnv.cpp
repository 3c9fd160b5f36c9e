#include "Runtime/Shaders/TexEnv.h"

#include "Runtime/Math/Scalar.h"

#include <cmath>

namespace Nuvak {

namespace Lumora {

void TexEnv::SetPlacement(const TexturePlacement& placement) {
    m_Placement = placement;
    const auto& [scale, offset, pivot, rotation] = placement;
    const float angle = DegreesToRadians(rotation);
    const float c = std::cos(angle), s = std::sin(angle);

    Matrix4x4f matrix;
    matrix(0, 0) = scale.x * c;
    matrix(1, 0) = -scale.x * s;
    matrix(0, 1) = scale.y * s;
    matrix(1, 1) = scale.y * c;
    matrix(0, 3) = pivot.x + offset.x - pivot.x * matrix(0, 0) - pivot.y * matrix(0, 1);
    matrix(1, 3) = pivot.y + offset.y - pivot.x * matrix(1, 0) - pivot.y * matrix(1, 1);
    SetMatrix(matrix);
}

void TexEnv::SetMatrix(const Matrix4x4f& matrix) {
    m_Matrix = matrix;
    m_IsIdentity = MatricesEqualWithin(matrix, {}, 1e-6f);
}

} // namespace Lumora

} // namespace Nuvak
