// A row of points as a band that faces the camera. Its texture runs along it once.
#pragma once

#include "Runtime/Camera/CameraSpace.h"
#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/Math/AABB.h"

namespace Nuvak {

struct StripWidths {
    float start = 1, end = 1;

    /// The box around a band, from that around its points.
    AABB Widen(const AABB& points) const {
        return {points.center, points.extent + Vector3f::kOne * (std::max(std::abs(start), std::abs(end)) / 2)};
    }
};

/// From a point of a line to the edge of a band around that line which faces the eye. Zero where the line points at the
/// eye or has no direction.
inline Vector3f StripSideVector(const Vector3f& point, const Vector3f& direction, float halfWidth) {
    Vector3f side = Cross(point, direction);
    side.z = 0;
    const float length = side.Length();
    return length > 0 ? side * (halfWidth / length) : Vector3f::kZero;
}

/// Writes two vertices for each of at least two points. `getPoint` takes an index and answers in the camera's space;
/// `getColor` takes the way along the band, from 0 to 1.
void BuildCameraFacingStrip(size_t count, const auto& getPoint, StripWidths widths, const auto& getColor,
                            ColoredVertex* vertex) {
    Vector3f next = getPoint(0), direction;
    for (size_t i = 0; i < count; ++i) {
        const Vector3f point = next;
        if (i + 1 < count) {
            next = getPoint(i + 1);
            direction = point - next;
        }
        const float t = static_cast<float>(i) / static_cast<float>(count - 1);
        const Vector3f side = StripSideVector(point, direction, Lerp(widths.start, widths.end, t) / 2);
        const ColorRGBA32 color = getColor(t);
        *vertex++ = {point - side, color, {t, 1}};
        *vertex++ = {point + side, color, {t, 0}};
    }
}

/// The same with points of the world, for the camera that is being drawn. Fewer than two draw nothing.
void DrawCameraFacingStrip(size_t count, const auto& getPoint, StripWidths widths, const auto& getColor,
                           const VertexChannelBindings& channels) {
    if (count < 2) return;
    const Matrix4x4f view = GetGfxDevice().GetViewMatrix();
    const auto getPointInView = [&](size_t i) { return TransformPoint3x4(view, getPoint(i)); };
    const auto write = [&](ColoredVertex* vertices) {
        BuildCameraFacingStrip(count, getPointInView, widths, getColor, vertices);
    };
    DrawInCameraSpace<ColoredVertex>(kChunkTriangleStrip, count * 2, count * 2 - 2, channels, write);
}

} // namespace Nuvak
