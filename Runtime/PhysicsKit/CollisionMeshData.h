// What a cooked mesh holds. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/HeightGrid.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace Nuvak {

/// Opens the cooked bytes.
enum class CookedKind : uint8_t { Mesh, HeightField };

struct CollisionMeshData {
    /// Null for a stream that holds no cooked mesh.
    static std::unique_ptr<CollisionMeshData> Read(MemoryStream& stream);

    std::vector<btVector3> points;
    bool isSolid = false;    ///< the triangles enclose a convex body
    bool isMirrored = false; ///< the second and third corner of each triangle have changed places

    /// The corners of the hull. Made on first use for triangles, which need it only on a body that moves freely.
    const std::vector<btVector3>& GetHull() const;

    bool IsHull() const { return triangles.empty() && !grid; }

    /// Of a height field, which has bounds and rough points but none of the rest.
    std::optional<HeightGrid> grid;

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

} // namespace Nuvak
