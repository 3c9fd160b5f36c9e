#include "Runtime/GfxDevice/VertexArrays.h"

#include <GLES/gl.h>

#include <array>
#include <bit>

namespace {

GLenum ArrayOf(int input) {
    switch (input) {
    case kInputVertex: return GL_VERTEX_ARRAY;
    case kInputColor: return GL_COLOR_ARRAY;
    case kInputNormal: return GL_NORMAL_ARRAY;
    default: return GL_TEXTURE_COORD_ARRAY;
    }
}

void PointArray(int input, int channel, int stride, const void* vertices) {
    constexpr std::array<int, kVertexChannelCount> kComponents = {3, 3, 4, 2, 2, 4};
    switch (input) {
    case kInputVertex: glVertexPointer(3, GL_FLOAT, stride, vertices); break;
    case kInputColor: glColorPointer(4, GL_UNSIGNED_BYTE, stride, vertices); break;
    case kInputNormal: glNormalPointer(GL_FLOAT, stride, vertices); break;
    default: glTexCoordPointer(kComponents[channel], GL_FLOAT, stride, vertices); break;
    }
}

} // namespace

void VertexArrays::Invalidate() {
    m_UnitCount = gGraphicsCaps.maxTextureUnits;
    m_Source = {};
    m_EnabledInputs = 0;
    for (const GLenum array : {GL_VERTEX_ARRAY, GL_COLOR_ARRAY, GL_NORMAL_ARRAY}) glDisableClientState(array);
    for (int unit = 0; unit < m_UnitCount; ++unit) {
        glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }
    m_ActiveUnit = m_UnitCount - 1;
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    m_Buffer = 0;
}

void VertexArrays::BindBuffer(uint32_t buffer) {
    if (m_Buffer == buffer) return;
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    m_Buffer = buffer;
}

void VertexArrays::ActivateUnitOf(int input) {
    if (input < kInputTexCoord0 || m_ActiveUnit == input - kInputTexCoord0) return;
    m_ActiveUnit = input - kInputTexCoord0;
    glClientActiveTexture(GL_TEXTURE0 + m_ActiveUnit);
}

void VertexArrays::PointArrays(const VertexSource& source, const VertexChannelBindings& bindings) {
    m_Source = source;
    m_Bindings = bindings;
    m_FromPositions = m_Textures.GetUnitsFromPositions();
    m_FromNormals = m_Textures.GetUnitsFromNormals();

    BindBuffer(source.buffer);
    const uint32_t fromPositions = m_FromPositions << kInputTexCoord0, fromNormals = m_FromNormals << kInputTexCoord0;
    const uint32_t existing = (1u << (kInputTexCoord0 + m_UnitCount)) - 1;
    const int stride = GetVertexStride(source.channelMask);

    uint32_t inputs = 0;
    for (uint32_t left = (bindings.GetInputMask() | fromPositions | fromNormals) & existing; left; left &= left - 1) {
        const int input = std::countr_zero(left);
        const uint32_t bit = 1u << input;
        const int channel = fromPositions & bit ? kChannelVertex
                            : fromNormals & bit ? kChannelNormal
                                                : bindings.GetChannel(input);
        if (!(source.channelMask & 1u << channel)) continue;

        ActivateUnitOf(input);
        if (!(m_EnabledInputs & bit)) glEnableClientState(ArrayOf(input));
        inputs |= bit;
        // For a buffer, GL takes the offset in place of a pointer.
        const auto start = reinterpret_cast<uintptr_t>(source.clientMemory);
        PointArray(input, channel, stride,
                   reinterpret_cast<const void*>(start + GetVertexChannelOffset(source.channelMask, channel)));
    }
    for (uint32_t left = m_EnabledInputs & ~inputs; left; left &= left - 1) {
        const int input = std::countr_zero(left);
        ActivateUnitOf(input);
        glDisableClientState(ArrayOf(input));
    }
    m_EnabledInputs = inputs;
}

void VertexArrays::UploadBuffer(uint32_t& buffer, const void* bytes, size_t byteSize) {
    if (!buffer) glGenBuffers(1, &buffer);
    BindBuffer(buffer);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(byteSize), bytes, GL_STATIC_DRAW);
}

void VertexArrays::DeleteBuffer(uint32_t& buffer) {
    if (m_Source.buffer == buffer) m_Source = {}; // Its name may come back as another buffer.
    if (m_Buffer == buffer) m_Buffer = 0;         // GL unbinds it.
    glDeleteBuffers(1, &buffer);
    buffer = 0;
}
