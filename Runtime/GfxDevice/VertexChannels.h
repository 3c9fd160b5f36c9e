// What a vertex can carry. A set of channels is a mask with one bit a channel. Interleaved vertices hold the channels
// of their set in the order of the enumeration, back to back.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>

namespace Nuvak {

enum VertexChannel {
    kChannelVertex,    ///< position: three floats
    kChannelNormal,    ///< three floats
    kChannelColor,     ///< ColorRGBA32
    kChannelTexCoord0, ///< two floats
    kChannelTexCoord1, ///< two floats
    kChannelTangent,   ///< four floats
    kVertexChannelCount,
};

constexpr uint32_t ChannelMask(std::same_as<VertexChannel> auto... channels) { return ((1u << channels) | ...); }

constexpr int GetVertexChannelSize(int channel) {
    constexpr std::array<int, kVertexChannelCount> kSizes = {12, 12, 4, 8, 8, 16};
    return kSizes[channel];
}

/// The bytes from one interleaved vertex with these channels to the next.
constexpr int GetVertexStride(uint32_t channelMask) {
    int stride = 0;
    for (int channel = 0; channel < kVertexChannelCount; ++channel)
        if (channelMask & (1u << channel)) stride += GetVertexChannelSize(channel);
    return stride;
}

/// Where a channel stands in an interleaved vertex with these channels.
constexpr int GetVertexChannelOffset(uint32_t channelMask, int channel) {
    return GetVertexStride(channelMask & ((1u << channel) - 1));
}

/// The arrays that a mesh hands to a vertex buffer: one for each channel, null when it has none, and its triangles.
struct VertexStreamData {
    std::array<const void*, kVertexChannelCount> channels = {};
    int vertexCount = 0;
    const uint16_t* indices = nullptr;
    int indexCount = 0;

    uint32_t GetChannelMask() const;
};

/// A run of a mesh's index list, drawn at once.
struct IndexRange {
    int firstByte = 0;
    int indexCount = 0;
    bool isTriStrip = false;
    int triangleCount = 0; ///< without those that only join strips
    int firstVertex = 0;   ///< the indices lie between this vertex and the next vertexCount
    int vertexCount = 0;
};

/// The bytes that InterleaveVertexChannels writes.
size_t GetVertexStreamsByteSize(const VertexStreamData& streams);

/// Writes the present channels vertex by vertex and returns the stride.
int InterleaveVertexChannels(const VertexStreamData& streams, void* destination);

} // namespace Nuvak
