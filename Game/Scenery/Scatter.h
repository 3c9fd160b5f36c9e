#pragma once

#include "NuvakEngine/NuvakEngine.h"

class Mesh;

/// Sets copies of a prefab on the mesh of its game object, in clumps: trees on a hill. The same seed gives the same
/// places.
class Scatter : public Script {
public:
    Ref<Transform> Prefab;
    int Clumps = 20;
    int MaxPerClump = 1;
    float MinSize = 1, MaxSize = 1;
    float Front = 0, Back = 0; ///< it uses the facets whose middle has a z between these
    uint32_t Seed = 0;
    SCRIPT_FIELDS(Prefab, Clumps, MaxPerClump, MinSize, MaxSize, Front, Back, Seed)

    void Start();

private:
    using Facet = std::array<Vector3, 3>;
    std::vector<Facet> ListFacets(const Mesh& mesh) const;
};
