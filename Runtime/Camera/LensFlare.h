// The flares that bright things leave in a camera's lens. They come from lights that have a Flare and from LensFlare
// components, and a camera shows them when it has a FlareLayer. One ray for each tells whether its source is hidden.
#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/BitField.h"
#include "Runtime/Camera/Flare.h"

namespace Nuvak {

class Camera;

struct FlareRecord {
    /// "TransparentFX" and "Ignore Raycast".
    static constexpr uint32_t kDefaultIgnoredLayers = 6;

    int sourceID = 0; ///< the light or component
    PPtr<Flare> flare;
    Vector3f position; ///< of a directional one, the direction in which it shines
    bool isDirectional = false;
    float brightness = 0;
    ColorRGBAf color;
    uint32_t layerMask = 0;
    uint32_t ignoredLayers = 0; ///< these hide nothing, and a source on one of them has no flare
};

/// Stays where its game object stood when it awoke or was enabled.
class LensFlare : public Behaviour {
    DECLARE_CLASS(LensFlare, Behaviour)
public:
    void Awake(AwakeMode mode) override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override { m_Node.RemoveFromList(); }

private:
    void UpdateFlare();

    PPtr<Flare> m_Flare;
    ColorRGBAf m_Color = {1, 1, 1, 0};
    float m_Brightness = 1;
    BitField m_IgnoreLayers = {FlareRecord::kDefaultIgnoredLayers};
    bool m_Directional = false;

    FlareRecord m_Record;
    ListNode<FlareRecord> m_Node{m_Record};
};

/// Draws the flares for the camera beside it, each fading in and out as that camera sees and loses its source.
class FlareLayer : public Behaviour {
    DECLARE_CLASS(FlareLayer, Behaviour)
public:
    /// Whether a ray hits something of some layers. The direction is a unit vector.
    using OcclusionTest = bool (*)(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layers);
    /// Without one, nothing hides a flare.
    static void SetOcclusionTest(OcclusionTest test);

    /// Once for each picture of the camera, whose projection the device has.
    void RenderFlares(const Camera& camera);

protected:
    void UnregisterFromManagers() override { m_Shown.clear(); }

private:
    struct ShownFlare {
        FlareRecord record;
        float visibility; ///< above 0, up to 1
    };

    void UpdateVisibility(const Camera& camera);

    std::vector<ShownFlare> m_Shown, m_ShownBefore;
};

} // namespace Nuvak
