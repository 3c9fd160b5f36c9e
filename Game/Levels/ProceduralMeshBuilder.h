#pragma once

#include "Game/Levels/GroundBuilder.h"

/// A causeway: a thin strip on stacks of blocks, one under every four cells, with wedges where it is steep. The blocks
/// are many and never move, so they go into the landscape's meshes and are no game objects.
class ProceduralMeshBuilder : public GroundBuilder {
public:
    Ref<Mesh> SupportModel;    ///< of size 1, hanging from its origin
    Ref<Mesh> SlopeModel;      ///< a wedge for the top of that, rising by 1 towards +x
    float StackExtraDepth = 0; ///< how far the stacks reach below the lowest possible outline
    float SlopeThreshold = 0;  ///< the rise over one block from which on it gets a wedge
    SCRIPT_FIELDS(GroundMaterial, GroundPhysicMaterial, TrackCollider, MarginColumns, SupportModel, SlopeModel,
                  StackExtraDepth, SlopeThreshold)

private:
    Ground MakeGround(std::span<const Vector3> outline, RandomGenerator& random) override;
    void PlaceStack(Ground& ground, int column) const;
};
