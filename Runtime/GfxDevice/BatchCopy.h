// Gathers the sub-meshes of several objects, so that one draw shows them all.
#pragma once

#include "Runtime/GfxDevice/DynamicVBO.h"
#include "Runtime/GfxDevice/VertexChannels.h"
#include "Runtime/Math/Matrix4x4f.h"

namespace Nuvak {

/// Adds a range of a mesh's indices to `batch`, which holds `count` of them, with `offset` added to each. Triangles
/// without an area join a strip to the one before it, for which it takes up to three more. Returns the new count.
int AppendIndices(uint16_t* batch, int count, const uint16_t* meshIndices, const IndexRange& range, int offset = 0);

/// Fills a chunk of the dynamic vertex buffer, object by object.
class BatchWriter {
public:
    BatchWriter(const VertexChunk& chunk, uint32_t channelMask) : m_Chunk(chunk), m_ChannelMask(channelMask) {}

    /// Adds a part of a mesh, moved by `world`. Normals aren't normalised.
    void AppendVertices(const VertexStreamData& mesh, const IndexRange& range, const Matrix4x4f& world);

    int GetVertexCount() const { return m_VertexCount; }
    int GetIndexCount() const { return m_IndexCount; }

private:
    VertexChunk m_Chunk;
    uint32_t m_ChannelMask;
    int m_VertexCount = 0;
    int m_IndexCount = 0;
};

} // namespace Nuvak
