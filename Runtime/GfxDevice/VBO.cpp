#include "Runtime/GfxDevice/VBO.h"

#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Utilities/FrameArena.h"

namespace Nuvak {

VBO::~VBO() {
    if (m_Buffer) GetGfxDevice().GetVertexArrays().DeleteBuffer(m_Buffer);
}

void VBO::UpdateVertexData(const VertexStreamData& streams) {
    VertexStreamData drawn = streams;
    drawn.channels[kChannelTangent] = nullptr;
    m_ChannelMask = drawn.GetChannelMask();
    const size_t size = GetVertexStreamsByteSize(drawn);
    if (m_Usage == kClientMemory) {
        m_Vertices.resize(size);
        InterleaveVertexChannels(drawn, m_Vertices.data());
        return;
    }
    std::pmr::vector<std::byte> vertices(size, &GetFrameArena());
    InterleaveVertexChannels(drawn, vertices.data());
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
    if (m_Indices) DrawCustomIndexed(bindings, m_Indices, range);
}

void VBO::DrawCustomIndexed(const VertexChannelBindings& bindings, const uint16_t* indices, const IndexRange& range) {
    GetGfxDevice().DrawIndexed({m_ChannelMask, m_Buffer, m_Vertices.data()}, bindings, indices, range);
}

} // namespace Nuvak
