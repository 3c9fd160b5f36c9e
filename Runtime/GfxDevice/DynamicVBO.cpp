#include "Runtime/GfxDevice/DynamicVBO.h"

#include "Runtime/GfxDevice/GfxDevice.h"

#include <GLES/gl.h>

#include <new>

namespace {

bool TakesIndices(ChunkPrimitive primitive) {
    return primitive == kChunkTriangles || primitive == kChunkIndexedTriangleStrip;
}

template <class T> bool Grow(std::vector<T>& memory, size_t size) {
    if (memory.size() >= size) return true;
    try {
        memory.clear(); // The last chunk need not be copied.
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
    switch (m_Primitive) {
    case kChunkTriangles:
        device.Draw(source, bindings, {GL_TRIANGLES, m_IndexCount, m_Indices.data(), primitiveCount, m_VertexCount});
        break;
    case kChunkTriangleStrip:
        device.Draw(source, bindings, {GL_TRIANGLE_STRIP, m_VertexCount, nullptr, primitiveCount, m_VertexCount});
        break;
    case kChunkQuads: device.DrawQuads(source, bindings, m_VertexCount); break;
    case kChunkIndexedTriangleStrip:
        device.Draw(source, bindings,
                    {GL_TRIANGLE_STRIP, m_IndexCount, m_Indices.data(), primitiveCount, m_VertexCount});
        break;
    }
}
