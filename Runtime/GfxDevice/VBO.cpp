#include "Runtime/GfxDevice/VBO.h"

#include "Runtime/GfxDevice/GfxDevice.h"

#include <GLES/gl.h>

VBO::~VBO() {
    if (m_Buffer) GetGfxDevice().GetVertexArrays().DeleteBuffer(m_Buffer);
}

void VBO::UpdateVertexData(const VertexStreamData& streams) {
    VertexStreamData drawn = streams;
    drawn.channels[kChannelTangent] = nullptr;
    m_ChannelMask = drawn.GetChannelMask();
    std::vector<std::byte> vertices(GetVertexStreamsByteSize(drawn));
    InterleaveVertexChannels(drawn, vertices.data());
    if (m_Usage == kClientMemory) {
        m_Vertices = std::move(vertices);
        return;
    }
    GfxDevice& device = GetGfxDevice();
    device.GetVertexArrays().UploadBuffer(m_Buffer, vertices.data(), vertices.size());
    ++device.GetStats().vertexBufferUploads;
    device.GetStats().vertexBufferUploadBytes += static_cast<int>(vertices.size());
}

std::byte* VBO::MapVertexStream() {
    m_Mapped = !m_Vertices.empty();
    return m_Mapped ? m_Vertices.data() : nullptr;
}

void VBO::DrawIndexed(const VertexChannelBindings& bindings, const IndexRange& range) {
    if (m_Indices)
        Draw(bindings, m_Indices + range.firstByte / sizeof(uint16_t), range.indexCount, range.isTriStrip,
             range.triangleCount, range.vertexCount);
}

void VBO::DrawCustomIndexed(const VertexChannelBindings& bindings, std::span<const uint16_t> indices, bool isTriStrip,
                            int triangleCount, int vertexCount) {
    Draw(bindings, indices.data(), static_cast<int>(indices.size()), isTriStrip, triangleCount, vertexCount);
}

void VBO::Draw(const VertexChannelBindings& bindings, const uint16_t* indices, int indexCount, bool isTriStrip,
               int triangleCount, int vertexCount) {
    const uint32_t mode = isTriStrip ? GL_TRIANGLE_STRIP : GL_TRIANGLES;
    const VertexSource source = {m_ChannelMask, m_Buffer, m_Vertices.data()};
    GetGfxDevice().Draw(source, bindings, {mode, indexCount, indices, triangleCount, vertexCount});
}
