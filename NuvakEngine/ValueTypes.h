// The value types of scripts are the engine's own, under shorter names. Here is what only scripts need of them.
//
// Levels and transforms have their angles in degrees. `EulerDegreesToQuaternion({0, 90, 0})` makes a rotation of those,
// as Instantiate wants one; EulerToQuaternion takes radians.
#pragma once

#include "Runtime/Math/Angles.h"
#include "Runtime/Math/Color.h"
#include "Runtime/Math/Rectf.h"

namespace Nuvak {

using Vector2 = Vector2f;
using Vector3 = Vector3f;
using Quaternion = Quaternionf;
using Matrix4x4 = Matrix4x4f;
using Color = ColorRGBAf;
using Color32 = ColorRGBA32;
using Rect = Rectf;

constexpr Vector3 ToVector3(Vector2 point) { return {point.x, point.y, 0}; }
constexpr Vector2 ToVector2(const Vector3& point) { return {point.x, point.y}; }

/// Cuts each channel off, where the engine's own conversion rounds it.
constexpr Color32 ToColor32(const Color& color) {
    constexpr auto toByte = [](float channel) { return static_cast<uint8_t>(ClampToUnitRange(channel) * 255); };
    return {toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a)};
}

/// All zeros for a singular matrix.
inline Matrix4x4 Inverse(Matrix4x4 matrix) {
    InvertMatrix4x4(matrix, matrix);
    return matrix;
}

} // namespace Nuvak
