#include "Runtime/GfxDevice/BatchCopy.h"

#include "Runtime/Math/Vector4f.h"
#include "Runtime/Utilities/LogReporter.h"

#include <cstring>

namespace Nuvak {

int AppendIndices(uint16_t* batch, int count, const uint16_t* meshIndices, const IndexRange& range, int offset) {
    if (range.indexCount == 0) return count;
    const uint16_t* from = meshIndices + range.firstByte / sizeof *meshIndices;
    const auto add = [&](int index) { batch[count++] = static_cast<uint16_t>(index); };
    if (range.isTriStrip && count > 0) {
        add(batch[count - 1]);
        add(from[0] + offset);
    }
    for (int i = 0; i < range.indexCount; ++i) add(from[i] + offset);
    // An even number keeps the front faces of the next strip in front.
    if (range.isTriStrip && range.indexCount % 2) add(batch[count - 1]);
    return count;
}

namespace {

/// Writes one channel of each vertex as `move` makes it.
template <class T, class Move>
void WriteChannel(const void* channel, const IndexRange& range, std::byte* to, int stride, Move move) {
    const T* from = static_cast<const T*>(channel) + range.firstVertex;
    for (int vertex = 0; vertex < range.vertexCount; ++vertex, to += stride) {
        const T moved = move(from[vertex]);
        std::memcpy(to, &moved, sizeof moved);
    }
}

} // namespace

void BatchWriter::AppendVertices(const VertexStreamData& mesh, const IndexRange& range, const Matrix4x4f& world) {
    m_IndexCount = AppendIndices(m_Chunk.indices, m_IndexCount, mesh.indices, range, m_VertexCount - range.firstVertex);

    const int stride = GetVertexStride(m_ChannelMask);
    auto* to = static_cast<std::byte*>(m_Chunk.vertices) + static_cast<ptrdiff_t>(m_VertexCount) * stride;
    m_VertexCount += range.vertexCount;
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (!(m_ChannelMask & 1u << channel)) continue;
        const void* from = mesh.channels[channel];
        const auto keep = [](auto value) { return value; };
        if (!from)
            ConsolePrintf("chns: %d req: %d\n", 1 << channel, static_cast<int>(m_ChannelMask));
        else if (channel == kChannelVertex)
            WriteChannel<Vector3f>(from, range, to, stride,
                                   [&](const Vector3f& position) { return TransformPoint3x4(world, position); });
        else if (channel == kChannelNormal)
            WriteChannel<Vector3f>(from, range, to, stride,
                                   [&](const Vector3f& normal) { return TransformDirection3x3(world, normal); });
        else if (channel == kChannelTangent)
            WriteChannel<Vector4f>(from, range, to, stride, [&](const Vector4f& tangent) {
                const Vector3f moved = TransformDirection3x3(world, {tangent.x, tangent.y, tangent.z});
                return Vector4f{moved.x, moved.y, moved.z, tangent.w};
            });
        else if (channel == kChannelColor)
            WriteChannel<uint32_t>(from, range, to, stride, keep);
        else
            WriteChannel<Vector2f>(from, range, to, stride, keep);
        to += GetVertexChannelSize(channel);
    }
}

} // namespace Nuvak
