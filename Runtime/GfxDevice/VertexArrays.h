// Tells GL where the vertices of each draw stand. A mesh in a GL buffer has its arrays recorded in vertex array
// objects, so that the next time takes one call, or none when the same mesh is drawn again.
#pragma once

#include "Runtime/GfxDevice/TextureUnits.h"
#include "Runtime/GfxDevice/VertexChannelBindings.h"

#include <cstddef>
#include <cstdint>
#include <vector>

/// Vertices in GL's memory.
struct GLVertexBuffer {
    struct RecordedArrays {
        uint32_t inputMask;
        uint32_t name;
    };
    uint32_t name = 0;
    std::vector<RecordedArrays> recorded; ///< One for each set of inputs that passes read from it.
};

/// Interleaved vertices, in a buffer or in client memory.
struct VertexSource {
    uint32_t channelMask = 0;
    GLVertexBuffer* buffer = nullptr;
    const std::byte* clientMemory = nullptr;
};

class VertexArrays {
public:
    explicit VertexArrays(const TextureUnits& textures) : m_Textures(textures) {}

    void Invalidate();

    /// The next draw reads `source`. Inputs whose channel it doesn't have take GL's current colour or normal.
    void Use(const VertexSource& source, const VertexChannelBindings& bindings);

    /// Fills a buffer, which is made at the first time.
    void Upload(GLVertexBuffer& buffer, const void* bytes, size_t byteSize);
    void Delete(GLVertexBuffer& buffer);

private:
    void BindBuffer(uint32_t name);
    void BindVertexArray(uint32_t name);
    void ActivateUnitOf(int input);
    void DeleteRecorded(GLVertexBuffer& buffer);
    void PointArrays(const VertexSource& source, const VertexChannelBindings& bindings, uint32_t& enabledInputs);

    const TextureUnits& m_Textures;
    int m_UnitCount = 0;
    int m_ActiveUnit = -1;
    uint32_t m_Buffer = 0;
    uint32_t m_VertexArray = 0;
    uint32_t m_EnabledInputs = 0; ///< While no vertex array object is bound; one bit for each ShaderInput.
};
