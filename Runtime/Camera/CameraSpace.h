// Geometry that faces the camera is made anew for each camera, right in that camera's space.
#pragma once

#include "Runtime/GfxDevice/GfxDevice.h"

namespace Nuvak {

/// Draws the vertices that `write` puts at the pointer which it is given. `primitiveCount` is for the statistics.
template <class Vertex> void DrawInCameraSpace(ChunkPrimitive primitive, size_t vertexCount, size_t primitiveCount,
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
    device.SetNormalizationBackface(kNormalizationDisabled, false); // an object's scale has no part in these vertices
    buffer.DrawChunk(channels, static_cast<int>(primitiveCount));
    device.SetViewMatrix(view);
}

} // namespace Nuvak
