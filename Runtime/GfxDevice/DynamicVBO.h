// Geometry that is made anew for every draw: particles, text, the GUI, batches. Each draw gets a chunk, writes it,
// releases it and draws it; the next chunk takes the same memory.
#pragma once

#include "Runtime/GfxDevice/VertexChannelBindings.h"
#include "Runtime/GfxDevice/VertexChannels.h"

#include <cstddef>
#include <vector>

namespace Nuvak {

enum ChunkPrimitive {
    kChunkTriangles,     ///< indexed
    kChunkTriangleStrip, ///< without indices
    kChunkQuads,         ///< every four vertices, without indices
    kChunkIndexedTriangleStrip,
};

/// Where to write: vertices interleaved as VertexChannels.h says. False when there is no memory: then draw nothing.
struct VertexChunk {
    void* vertices = nullptr;
    uint16_t* indices = nullptr; ///< null for primitives without indices

    explicit operator bool() const { return vertices; }
};

class DynamicVBO {
public:
    VertexChunk GetChunk(uint32_t channelMask, int maxVertices, int maxIndices, ChunkPrimitive primitive);
    /// Says how much was written.
    void ReleaseChunk(int vertexCount, int indexCount);
    /// `primitiveCount` is for the statistics.
    void DrawChunk(const VertexChannelBindings& bindings, int primitiveCount);

private:
    std::vector<std::byte> m_Vertices;
    std::vector<uint16_t> m_Indices;
    uint32_t m_ChannelMask = 0;
    int m_VertexCount = 0;
    int m_IndexCount = 0;
    ChunkPrimitive m_Primitive = kChunkTriangles;
};

} // namespace Nuvak
