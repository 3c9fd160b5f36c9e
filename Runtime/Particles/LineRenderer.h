#pragma once

#include "Runtime/Meshes/Renderer.h"
#include "Runtime/Particles/CameraFacingStrip.h"

namespace Nuvak {

struct LineParameters {
    StripWidths widths;
    ColorRGBA32 startColor = {255, 255, 255, 255}, endColor = {255, 255, 255, 255};

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(widths.start, "startWidth");
        transfer.Transfer(widths.end, "endWidth");
        transfer.Transfer(startColor, "m_StartColor");
        transfer.Transfer(endColor, "m_EndColor");
    }
};

/// Draws a band through fixed points, of the world or of its transform's space.
class LineRenderer : public Renderer {
    DECLARE_CLASS(LineRenderer, Renderer)
public:
    AABB GetLocalAABB() const override;
    AABB GetWorldAABB() const override;
    void Render(int subsetIndex, const VertexChannelBindings& channels) override;
    void Awake(AwakeMode mode) override;

private:
    Vector3f GetWorldPoint(size_t index) const;

    std::vector<Vector3f> m_Positions = {Vector3f::kZero, Vector3f::kForward};
    LineParameters m_Parameters;
    bool m_UseWorldSpace = true;
};

} // namespace Nuvak
