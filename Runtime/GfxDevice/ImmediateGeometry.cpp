#include "Runtime/GfxDevice/ImmediateGeometry.h"

#include "Runtime/GfxDevice/GfxDevice.h"

namespace Nuvak {

void ImmediateGeometry::Begin(ImmediatePrimitive primitive, const ColorRGBAf& color) {
    m_Primitive = primitive;
    m_Color = color;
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
    device.DrawVertices(source, kBindings, m_Primitive, static_cast<int>(m_Vertices.size()));
    m_Vertices.clear();
}

} // namespace Nuvak
