// Geometry that faces the camera is made anew for each camera, right in that camera's space.
#pragma once

#include "Runtime/GfxDevice/GfxDevice.h"

/// From a point of a line to the edge of a band around that line which faces the eye. Zero where the line points at the
/// eye or has no direction.
inline Vector3f StripSideVector(const Vector3f& point, const Vector3f& direction, float halfWidth) {
    Vector3f side = Cross(point, direction);
    side.z = 0;
    const float length = side.Length();
    return length > 0 ? side * (halfWidth / length) : Vector3f::kZero;
}

/// Draws the vertices that `write` puts at the pointer which it is given.
template <class Vertex> void DrawInCameraSpace(ChunkPrimitive primitive, size_t vertexCount,
                                               const VertexChannelBindings& channels, const auto& write) {
    GfxDevice& device = GetGfxDevice();
    DynamicVBO& buffer = device.GetDynamicVBO();
    const int count = static_cast<int>(vertexCount);
    const VertexChunk chunk = buffer.GetChunk(Vertex::kChannels, count, 0, primitive);
    if (!chunk) return;
    write(static_cast<Vertex*>(chunk.vertices));
    buffer.ReleaseChunk(count, 0);

    const Matrix4x4f view = device.GetViewMatrix();
    device.SetViewMatrix({});
    device.SetNormalizationBackface(kNormalizationDisabled, false); // the object's scale has no part in these vertices
    buffer.DrawChunk(channels, primitive == kChunkQuads ? count / 2 : count - 2);
    device.SetViewMatrix(view);
}
