#include "Runtime/GfxDevice/VertexArrays.h"

#include "Runtime/GfxDevice/GLExtensions.h"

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
    if (gGraphicsCaps.hasVertexArrayObjects) gGL.BindVertexArray(0);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    for (const GLenum array : {GL_VERTEX_ARRAY, GL_COLOR_ARRAY, GL_NORMAL_ARRAY}) glDisableClientState(array);
    for (int unit = 0; unit < m_UnitCount; ++unit) {
        glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }
    m_ActiveUnit = m_UnitCount - 1;
    m_Buffer = m_VertexArray = m_EnabledInputs = 0;
}

void VertexArrays::BindBuffer(uint32_t name) {
    if (m_Buffer == name) return;
    glBindBuffer(GL_ARRAY_BUFFER, name);
    m_Buffer = name;
}

void VertexArrays::BindVertexArray(uint32_t name) {
    if (m_VertexArray == name) return;
    gGL.BindVertexArray(name);
    m_VertexArray = name;
}

void VertexArrays::Use(const VertexSource& source, const VertexChannelBindings& bindings) {
    const bool recordable = source.buffer && gGraphicsCaps.hasVertexArrayObjects && bindings.IsNatural() &&
                            !m_Textures.GetUnitsFromPositions() && !m_Textures.GetUnitsFromNormals();
    if (!recordable) {
        BindVertexArray(0);
        PointArrays(source, bindings, m_EnabledInputs);
        return;
    }
    for (const GLVertexBuffer::RecordedArrays& recorded : source.buffer->recorded)
        if (recorded.inputMask == bindings.GetInputMask()) {
            BindVertexArray(recorded.name);
            return;
        }
    GLVertexBuffer::RecordedArrays& recorded = source.buffer->recorded.emplace_back();
    recorded.inputMask = bindings.GetInputMask();
    gGL.GenVertexArrays(1, &recorded.name);
    BindVertexArray(recorded.name);
    uint32_t enabledInputs = 0;
    PointArrays(source, bindings, enabledInputs);
}

void VertexArrays::ActivateUnitOf(int input) {
    if (input < kInputTexCoord0 || m_ActiveUnit == input - kInputTexCoord0) return;
    m_ActiveUnit = input - kInputTexCoord0;
    glClientActiveTexture(GL_TEXTURE0 + m_ActiveUnit);
}

void VertexArrays::PointArrays(const VertexSource& source, const VertexChannelBindings& bindings,
                               uint32_t& enabledInputs) {
    BindBuffer(source.buffer ? source.buffer->name : 0);
    const uint32_t fromPositions = m_Textures.GetUnitsFromPositions() << kInputTexCoord0;
    const uint32_t fromNormals = m_Textures.GetUnitsFromNormals() << kInputTexCoord0;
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
        if (!(enabledInputs & bit)) glEnableClientState(ArrayOf(input));
        inputs |= bit;
        // In a buffer, GL takes the offset for a pointer.
        const auto start = reinterpret_cast<uintptr_t>(source.clientMemory);
        PointArray(input, channel, stride,
                   reinterpret_cast<const void*>(start + GetVertexChannelOffset(source.channelMask, channel)));
    }
    for (uint32_t left = enabledInputs & ~inputs; left; left &= left - 1) {
        const int input = std::countr_zero(left);
        ActivateUnitOf(input);
        glDisableClientState(ArrayOf(input));
    }
    enabledInputs = inputs;
}

void VertexArrays::Upload(GLVertexBuffer& buffer, const void* bytes, size_t byteSize) {
    DeleteRecorded(buffer);
    if (!buffer.name) glGenBuffers(1, &buffer.name);
    BindBuffer(buffer.name);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(byteSize), bytes, GL_STATIC_DRAW);
}

void VertexArrays::DeleteRecorded(GLVertexBuffer& buffer) {
    for (const GLVertexBuffer::RecordedArrays& recorded : buffer.recorded) {
        if (recorded.name == m_VertexArray) BindVertexArray(0);
        gGL.DeleteVertexArrays(1, &recorded.name);
    }
    buffer.recorded.clear();
}

void VertexArrays::Delete(GLVertexBuffer& buffer) {
    if (!buffer.name) return;
    DeleteRecorded(buffer);
    if (m_Buffer == buffer.name) BindBuffer(0);
    glDeleteBuffers(1, &buffer.name);
    buffer.name = 0;
}
