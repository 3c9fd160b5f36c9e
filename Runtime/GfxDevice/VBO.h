// The vertices of one mesh, interleaved, and where its triangles stand.
#pragma once

#include "Runtime/GfxDevice/VertexChannelBindings.h"
#include "Runtime/GfxDevice/VertexChannels.h"

#include <cstddef>
#include <vector>

namespace Nuvak {

/// Any thread may make one: it touches the device at its first upload.
class VBO {
public:
    enum Usage {
        kStatic,       ///< uploaded once
        kClientMemory, ///< kept here and drawn from here: for vertices that change every frame
    };

    explicit VBO(Usage usage = kStatic) : m_Usage(usage) {}
    ~VBO();
    VBO(const VBO&) = delete;
    VBO& operator=(const VBO&) = delete;

    /// Takes all channels but the tangents, which no pass reads.
    void UpdateVertexData(const VertexStreamData& streams);
    /// Remembers where the triangles stand. They stay the mesh's, which says so again when they move.
    void UpdateIndexData(const VertexStreamData& streams) { m_Indices = streams.indices; }
    const uint16_t* GetIndices() const { return m_Indices; }
    uint32_t GetChannelMask() const { return m_ChannelMask; }

    /// Whether there is nothing to draw from until the next UpdateVertexData.
    bool IsVertexBufferLost() const { return m_Usage == kStatic && m_Buffer == 0; }

    /// The interleaved vertices, to be written until UnmapVertexStream. Null unless they are in client memory.
    std::byte* MapVertexStream();
    void UnmapVertexStream() { m_Mapped = false; }
    bool IsMapped() const { return m_Mapped; }

    // Inputs whose channel the mesh doesn't have take the current colour or normal.
    void DrawIndexed(const VertexChannelBindings& bindings, const IndexRange& range);
    /// Draws with the caller's indices in place of the mesh's.
    void DrawCustomIndexed(const VertexChannelBindings& bindings, const uint16_t* indices, const IndexRange& range);

private:
    Usage m_Usage;
    bool m_Mapped = false;
    uint32_t m_ChannelMask = 0;
    uint32_t m_Buffer = 0;             ///< holds the vertices of a static buffer
    std::vector<std::byte> m_Vertices; ///< holds those in client memory
    const uint16_t* m_Indices = nullptr;
};

} // namespace Nuvak
