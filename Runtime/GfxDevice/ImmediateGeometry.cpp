#include "Runtime/GfxDevice/ImmediateGeometry.h"

#include "Runtime/GfxDevice/GfxDevice.h"

#include <GLES/gl.h>

#include <algorithm>

void ImmediateGeometry::Begin(ImmediatePrimitive primitive) {
    m_Primitive = primitive;
    m_Vertices.clear();
}

void ImmediateGeometry::AddVertex(const Vector3f& position) {
    const auto toByte = [](float channel) { return static_cast<uint8_t>(ClampToUnitRange(channel) * 255); };
    m_Vertices.push_back(
        {position, {toByte(m_Color.r), toByte(m_Color.g), toByte(m_Color.b), toByte(m_Color.a)}, m_TexCoord});
}

void ImmediateGeometry::End(GfxDevice& device) {
    if (m_Vertices.empty()) return;
    static const VertexChannelBindings kBindings = [] {
        VertexChannelBindings bindings;
        bindings.Bind(kChannelVertex, kInputVertex);
        bindings.Bind(kChannelColor, kInputColor);
        for (int unit = 0; unit < kMaxTextureUnits; ++unit) bindings.Bind(kChannelTexCoord0, kInputTexCoord0 + unit);
        return bindings;
    }();
    const VertexSource source = {ChannelMask(kChannelVertex, kChannelColor, kChannelTexCoord0), 0,
                                 reinterpret_cast<const std::byte*>(m_Vertices.data())};
    const int count = static_cast<int>(m_Vertices.size());
    switch (m_Primitive) {
    case kImmediateTriangles: device.Draw(source, kBindings, {GL_TRIANGLES, count, nullptr, count / 3, count}); break;
    case kImmediateTriangleStrip:
        device.Draw(source, kBindings, {GL_TRIANGLE_STRIP, count, nullptr, count - 2, count});
        break;
    case kImmediateQuads: device.DrawQuads(source, kBindings, count); break;
    case kImmediateLines: device.Draw(source, kBindings, {GL_LINES, count, nullptr, count / 2, count}); break;
    }
    m_Vertices.clear();
}
