// A triangle of a surface, and what it knows of its neighbours. Only sources of this room include it.
#pragma once

#include <LinearMath/btVector3.h>

#include <array>
#include <cstdint>

namespace Nuvak {

/// Sines of angles below this count as flat.
inline constexpr float kFlatSine = 1e-3f;

/// One side of a triangle. A surface can only be touched along edges that stand out from it.
struct MeshEdge {
    btVector3 inward;         ///< along the triangle, at a right angle to the edge
    btVector3 neighborInward; ///< the same for the triangle behind the edge; zero when there is none
    int neighbor = -1;        ///< that triangle, when it faces the same way
    bool standsOut = false;
    bool isFirst = false; ///< set for one of the triangles that share the edge
};

struct MeshTriangle {
    std::array<btVector3, 3> corners;
    btVector3 normal;
    std::array<MeshEdge, 3> edges;         ///< edge i runs from corner i to the next
    std::array<bool, 3> cornerStandsOut{}; ///< set for one triangle of each corner only
    std::array<uint32_t, 3> cornerIndices{};
    uint32_t sourceIndex = 0; ///< among the triangles that were cooked
    bool hasBack = false;     ///< two triangles in one, back to back: it holds from both sides alike
};

} // namespace Nuvak
