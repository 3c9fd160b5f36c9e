#pragma once

#include "Game/Levels/GroundGrid.h"
#include "Game/Levels/Landscape.h"
#include "Runtime/Dynamics/MeshCollider.h"
#include "Runtime/Dynamics/PhysicMaterial.h"

/// Makes the ground of one landscape around the outline in GameState::GroundPoints. The kinds of builder differ in the
/// grid that they lay around it; a band of that grid collides, and the Landscape beside the builder draws it.
///
/// All chance follows from the outline, so a level looks and rides the same every time.
class GroundBuilder : public Script {
public:
    Ref<Material> GroundMaterial;
    Ref<PhysicMaterial> GroundPhysicMaterial;
    Ref<MeshCollider> TrackCollider;
    int MarginColumns = 0; ///< before the outline's first point, and behind its last

    /// Throws for an outline of too few points.
    void Build();
    void ClearMesh();

protected:
    struct Ground {
        GroundGrid grid;
        int firstSolidRow, solidRowCount;
        std::vector<PlacedModel> parts = {}; ///< that stand under the track
    };
    virtual Ground MakeGround(std::span<const Vector3> outline, RandomGenerator& random) = 0;

private:
    Ref<Mesh> m_TrackMesh;
};
