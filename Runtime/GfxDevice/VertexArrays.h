// Tells GL where the vertices of each draw stand, unless the last draw took the same ones.
#pragma once

#include "Runtime/GfxDevice/TextureUnits.h"
#include "Runtime/GfxDevice/VertexChannelBindings.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace Nuvak {

/// Interleaved vertices, in a GL buffer or in client memory.
struct VertexSource {
    uint32_t channelMask = 0;
    uint32_t buffer = 0; ///< 0 for client memory
    const std::byte* clientMemory = nullptr;
};

class VertexArrays {
public:
    explicit VertexArrays(const TextureUnits& textures) : m_Textures(textures) {}

    void Invalidate();

    /// The next draw reads `source`. Inputs whose channel it doesn't have take GL's current colour or normal.
    void Use(VertexSource source, const VertexChannelBindings& bindings) {
        const bool sameLayout = source.channelMask == m_Source.channelMask && bindings == m_Bindings &&
                                m_Textures.GetUnitsFromPositions() == m_FromPositions &&
                                m_Textures.GetUnitsFromNormals() == m_FromNormals;
        if (!sameLayout) ChooseArrays(source.channelMask, bindings);
        if (!sameLayout || source.buffer != m_Source.buffer || source.clientMemory != m_Source.clientMemory)
            PointArrays(source);
    }

    /// Whether the next draw takes its colours from the vertices.
    bool HasColors() const { return m_EnabledInputs & 1u << kInputColor; }

    /// Fills a buffer, which is made when the name is 0.
    void UploadBuffer(uint32_t& buffer, const void* bytes, size_t byteSize);
    void DeleteBuffer(uint32_t& buffer);

private:
    /// What feeds an input.
    struct Array {
        uint8_t input;
        uint8_t components;
        uint8_t offset; ///< from the start of the vertex
    };

    void ChooseArrays(uint32_t channelMask, const VertexChannelBindings& bindings);
    void PointArrays(VertexSource source);
    void BindBuffer(uint32_t buffer);
    void ActivateUnitOf(int input);

    const TextureUnits& m_Textures;
    int m_UnitCount = 0;

    // What GL was told last, and why.
    VertexSource m_Source;
    VertexChannelBindings m_Bindings;
    uint32_t m_FromPositions = 0;
    uint32_t m_FromNormals = 0;
    std::array<Array, 3 + kMaxTextureUnits> m_Arrays;
    int m_ArrayCount = 0;
    int m_Stride = 0;
    uint32_t m_EnabledInputs = 0; ///< one bit for each ShaderInput
    uint32_t m_Buffer = 0;
    int m_ActiveUnit = 0;
};

} // namespace Nuvak
