// Shapes given vertex by vertex, for the odd quad that isn't worth a buffer.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Math/Vector3f.h"

#include <vector>

namespace Nuvak {

class GfxDevice;

enum ImmediatePrimitive { kImmediateTriangles, kImmediateTriangleStrip, kImmediateQuads, kImmediateLines };

class ImmediateGeometry {
public:
    void Begin(ImmediatePrimitive primitive, const ColorRGBAf& color);
    void SetColor(const ColorRGBAf& color) { m_Color = color; }
    /// For all texture units.
    void SetTexCoord(const Vector2f& coordinates) { m_TexCoord = coordinates; }
    void AddVertex(const Vector3f& position);
    void End(GfxDevice& device);

private:
    /// Interleaved as VertexChannels.h says.
    struct Vertex {
        Vector3f position;
        ColorRGBA32 color;
        Vector2f texCoord;
    };

    std::vector<Vertex> m_Vertices;
    ColorRGBAf m_Color;
    Vector2f m_TexCoord;
    ImmediatePrimitive m_Primitive = kImmediateTriangles;
};

} // namespace Nuvak
