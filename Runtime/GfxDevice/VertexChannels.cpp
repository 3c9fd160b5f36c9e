#include "Runtime/GfxDevice/VertexChannels.h"

#include <cstring>

namespace Nuvak {

uint32_t VertexStreamData::GetChannelMask() const {
    uint32_t mask = 0;
    for (int channel = 0; channel < kVertexChannelCount; ++channel)
        if (channels[channel]) mask |= 1u << channel;
    return mask;
}

size_t GetVertexStreamsByteSize(const VertexStreamData& streams) {
    return static_cast<size_t>(streams.vertexCount) * GetVertexStride(streams.GetChannelMask());
}

namespace {

/// Copies one array into every vertex. With a size known to the compiler each element is one or two moves.
template <size_t Size> void Interleave(const void* channel, int vertexCount, std::byte* to, int stride) {
    const auto* from = static_cast<const std::byte*>(channel);
    for (int vertex = 0; vertex < vertexCount; ++vertex, from += Size, to += stride) std::memcpy(to, from, Size);
}

} // namespace

int InterleaveVertexChannels(const VertexStreamData& streams, void* destination) {
    const int stride = GetVertexStride(streams.GetChannelMask());
    auto* to = static_cast<std::byte*>(destination);
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        const void* from = streams.channels[channel];
        if (!from) continue;
        switch (GetVertexChannelSize(channel)) {
        case 4: Interleave<4>(from, streams.vertexCount, to, stride); break;
        case 8: Interleave<8>(from, streams.vertexCount, to, stride); break;
        case 12: Interleave<12>(from, streams.vertexCount, to, stride); break;
        case 16: Interleave<16>(from, streams.vertexCount, to, stride); break;
        }
        to += GetVertexChannelSize(channel);
    }
    return stride;
}

} // namespace Nuvak
