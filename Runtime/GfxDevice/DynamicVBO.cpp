#include "Runtime/GfxDevice/DynamicVBO.h"

#include "Runtime/GfxDevice/GfxDevice.h"

#include <new>

namespace Nuvak {

namespace {

bool TakesIndices(ChunkPrimitive primitive) {
    return primitive == kChunkTriangles || primitive == kChunkIndexedTriangleStrip;
}

template <class T> bool Grow(std::vector<T>& memory, size_t size) {
    if (memory.size() >= size) return true;
    try {
        memory.clear(); // the last chunk need not be copied
        memory.resize(size);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

} // namespace

VertexChunk DynamicVBO::GetChunk(uint32_t channelMask, int maxVertices, int maxIndices, ChunkPrimitive primitive) {
    m_ChannelMask = channelMask;
    m_Primitive = primitive;
    m_VertexCount = 0;
    if (!Grow(m_Vertices, static_cast<size_t>(maxVertices) * GetVertexStride(channelMask))) return {};
    if (!TakesIndices(primitive)) return {m_Vertices.data(), nullptr};
    if (!Grow(m_Indices, maxIndices)) return {};
    return {m_Vertices.data(), m_Indices.data()};
}

void DynamicVBO::ReleaseChunk(int vertexCount, int indexCount) {
    m_VertexCount = vertexCount;
    m_IndexCount = indexCount;
}

void DynamicVBO::DrawChunk(const VertexChannelBindings& bindings, int primitiveCount) {
    if (m_VertexCount == 0 || (TakesIndices(m_Primitive) && m_IndexCount == 0)) return;
    GfxDevice& device = GetGfxDevice();
    const VertexSource source = {m_ChannelMask, 0, m_Vertices.data()};
    if (m_Primitive == kChunkTriangleStrip)
        device.DrawVertices(source, bindings, kImmediateTriangleStrip, m_VertexCount, primitiveCount);
    else if (m_Primitive == kChunkQuads)
        device.DrawVertices(source, bindings, kImmediateQuads, m_VertexCount);
    else
        device.DrawIndexed(
            source, bindings, m_Indices.data(),
            {0, m_IndexCount, m_Primitive == kChunkIndexedTriangleStrip, primitiveCount, 0, m_VertexCount});
}

} // namespace Nuvak
