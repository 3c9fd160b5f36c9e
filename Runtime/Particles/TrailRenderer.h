#pragma once

#include "Runtime/Meshes/Renderer.h"
#include "Runtime/Particles/Autodestruct.h"
#include "Runtime/Particles/CameraFacingStrip.h"
#include "Runtime/Particles/Gradient.h"

namespace Nuvak {

/// Draws a band along the way that its game object has come lately. Widths and colours count from the object.
class TrailRenderer : public Renderer {
    DECLARE_CLASS(TrailRenderer, Renderer)
public:
    TrailRenderer() : Renderer(kNothingToDraw) {}
    ~TrailRenderer() override;

    /// Once a frame, when all objects stand where they will be drawn.
    static void UpdateAllTrails();

    AABB GetLocalAABB() const override;
    AABB GetWorldAABB() const override;
    void Render(int subsetIndex, const VertexChannelBindings& channels) override;
    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;

private:
    struct Point {
        Vector3f position;
        float time;
    };

    void Update(float now);

    float m_Time = 5; // that a point lasts
    StripWidths m_Widths;
    Gradient m_Colors = {
        {{{255, 255, 255, 255}, {255, 255, 255, 255}, {255, 255, 255, 255}, {255, 255, 255, 255}, {255, 255, 255, 0}}}};
    float m_MinVertexDistance = 0.1f;
    Autodestruct m_Autodestruct; // once it has faded; a trail that never had three points stays

    std::vector<Point> m_Points; // from the oldest
    ListPlace m_UpdatePlace;
};

} // namespace Nuvak
