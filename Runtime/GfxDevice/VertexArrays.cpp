#include "Runtime/GfxDevice/VertexArrays.h"

#include "Runtime/GfxDevice/GL.h"

#include <bit>

namespace Nuvak {

namespace {

GLenum ArrayOf(int input) {
    switch (input) {
    case kInputVertex: return GL_VERTEX_ARRAY;
    case kInputColor: return GL_COLOR_ARRAY;
    case kInputNormal: return GL_NORMAL_ARRAY;
    default: return GL_TEXTURE_COORD_ARRAY;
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

void VertexArrays::ChooseArrays(uint32_t channelMask, const VertexChannelBindings& bindings) {
    constexpr std::array<uint8_t, kVertexChannelCount> kComponents = {3, 3, 4, 2, 2, 4};
    m_Source.channelMask = channelMask;
    m_Bindings = bindings;
    m_FromPositions = m_Textures.GetUnitsFromPositions();
    m_FromNormals = m_Textures.GetUnitsFromNormals();
    m_Stride = GetVertexStride(channelMask);
    m_ArrayCount = 0;

    uint32_t inputs = 0;
    const auto feed = [&](int input, int channel) {
        if (channel < 0 || !(channelMask & 1u << channel)) return;
        inputs |= 1u << input;
        m_Arrays[m_ArrayCount++] = {static_cast<uint8_t>(input), kComponents[channel],
                                    static_cast<uint8_t>(GetVertexChannelOffset(channelMask, channel))};
    };
    for (const int input : {kInputVertex, kInputColor, kInputNormal}) feed(input, bindings.GetChannel(input));
    for (int unit = 0; unit < m_UnitCount; ++unit) {
        const int input = kInputTexCoord0 + unit;
        feed(input, m_FromPositions & 1u << unit ? kChannelVertex
                    : m_FromNormals & 1u << unit ? kChannelNormal
                                                 : bindings.GetChannel(input));
    }

    for (uint32_t left = inputs ^ m_EnabledInputs; left; left &= left - 1) {
        const int input = std::countr_zero(left);
        ActivateUnitOf(input);
        inputs & 1u << input ? glEnableClientState(ArrayOf(input)) : glDisableClientState(ArrayOf(input));
    }
    m_EnabledInputs = inputs;
}

void VertexArrays::PointArrays(VertexSource source) {
    m_Source = source;
    BindBuffer(source.buffer);
    for (int i = 0; i < m_ArrayCount; ++i) {
        const Array& array = m_Arrays[i];
        // For a buffer, GL takes the offset in place of a pointer.
        const auto* vertices =
            reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(source.clientMemory) + array.offset);
        switch (array.input) {
        case kInputVertex: glVertexPointer(3, GL_FLOAT, m_Stride, vertices); break;
        case kInputColor: glColorPointer(4, GL_UNSIGNED_BYTE, m_Stride, vertices); break;
        case kInputNormal: glNormalPointer(GL_FLOAT, m_Stride, vertices); break;
        default: ActivateUnitOf(array.input); glTexCoordPointer(array.components, GL_FLOAT, m_Stride, vertices);
        }
    }
}

void VertexArrays::UploadBuffer(uint32_t& buffer, const void* bytes, size_t byteSize) {
    if (!buffer) glGenBuffers(1, &buffer);
    BindBuffer(buffer);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(byteSize), bytes, GL_STATIC_DRAW);
}

void VertexArrays::DeleteBuffer(uint32_t& buffer) {
    if (m_Source.buffer == buffer) m_Source = {}; // its name may come back as another buffer
    if (m_Buffer == buffer) m_Buffer = 0;         // GL unbinds it
    glDeleteBuffers(1, &buffer);
    buffer = 0;
}

} // namespace Nuvak
