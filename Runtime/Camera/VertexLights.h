// Chooses the lights of each object, as the device has only eight. All lights are read into a flat array once for a
// camera, so they need to tell nobody when they move or change.
#pragma once

#include "Runtime/Camera/Light.h"
#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/Math/AABB.h"

#include <array>
#include <vector>

namespace Nuvak {

struct VisibilityNode;

/// The lights of one object. They stand in the order of that array, whatever their rank: light adds up the same in
/// any order, and so objects with the same lights have equal sets and can be drawn together.
struct LightSet {
    int count = 0;
    std::array<int, kMaxVertexLights> lights = {}; ///< what VertexLights calls them; 0 behind the last

    bool operator==(const LightSet&) const = default;
};

class VertexLights {
public:
    /// Reads the lights as they are now. Sets from before mean nothing any more.
    void Gather();

    /// The lights that reach an object; of more than eight, those that matter most there.
    LightSet SelectVertexLights(const VisibilityNode& object, bool usesLightmap) const;
    /// Hands the device those that it doesn't have. Changes its world matrix.
    void SetupVertexLights(const LightSet& set);
    /// Somebody else may have set the device's lights.
    void ForgetDeviceLights() { m_OnDevice = {.count = -1}; }

private:
    struct ShiningLight {
        AABB bounds;
        uint32_t cullingMask;
        bool skipsLightmapped;
        LightType type;
        float range;
        float brightness;
        float rankBias;
        VertexLightData data;
        Matrix4x4f worldToCone; // of a spot light: into the clip space of the pyramid around its cone
    };

    void GatherOfType(LightType type);
    static bool Reaches(const ShiningLight& light, const VisibilityNode& object);
    static float GetRank(const ShiningLight& light, const VisibilityNode& object);

    std::vector<ShiningLight> m_Lights;
    LightSet m_OnDevice;
};

} // namespace Nuvak
