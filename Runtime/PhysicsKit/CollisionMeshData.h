// What a cooked mesh holds. Only sources of this room include it.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

/// One side of a triangle. A surface can only be touched along edges that stand out from it.
struct MeshEdge {
    btVector3 inward;         ///< along the triangle, at a right angle to the edge
    btVector3 neighborInward; ///< the same for the triangle behind the edge; zero when there is none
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
};

struct CollisionMeshData {
    /// Triangles. Null, after a report, when none has an area.
    static std::unique_ptr<CollisionMeshData> Cook(std::span<const Vector3f> points,
                                                   std::span<const uint32_t> triangles, bool mirrored = false);

    bool isConvex = false;
    bool isSolid = false;    ///< the triangles enclose a convex body
    bool isMirrored = false; ///< the second and third corner of each triangle have changed places

    /// The corners of the hull. Made on first use for triangles, which need it only on a body that moves freely.
    const std::vector<btVector3>& GetHull() const;

    // Triangles only.
    std::vector<MeshTriangle> triangles;
    std::vector<uint32_t> neighborStarts; ///< for each point, where its neighbours start; one more for the end
    std::vector<btVector3> neighbors;     ///< points joined by an edge
    std::vector<btVector3> points;
    std::vector<std::array<int, 3>> indices;
    btVector3 boundsMin{0, 0, 0}, boundsMax{0, 0, 0};
    btTriangleIndexVertexArray meshInterface;
    btOptimizedBvh tree;

private:
    friend class CollisionMesh;
    mutable std::once_flag m_HullMade;
    mutable std::vector<btVector3> m_Hull;
};
