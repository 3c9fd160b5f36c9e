// What a cooked mesh holds. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/CollisionMesh.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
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
    /// Null for a stream that holds no cooked mesh.
    static std::unique_ptr<CollisionMeshData> Read(MemoryStream& stream);

    std::vector<btVector3> points;
    bool isSolid = false;    ///< the triangles enclose a convex body
    bool isMirrored = false; ///< the second and third corner of each triangle have changed places

    /// The corners of the hull. Made on first use for triangles, which need it only on a body that moves freely.
    const std::vector<btVector3>& GetHull() const;

    // A hull has none of these.
    std::vector<MeshTriangle> triangles;
    std::vector<uint32_t> neighborStarts; ///< for each point, where its neighbours start; one more for the end
    std::vector<btVector3> neighbors;     ///< points joined by an edge
    std::vector<std::array<int, 3>> indices;
    btVector3 boundsMin{0, 0, 0}, boundsMax{0, 0, 0};
    btTriangleIndexVertexArray meshInterface;
    btOptimizedBvh tree;

private:
    mutable std::once_flag m_HullMade;
    mutable std::vector<btVector3> m_Hull;
};
