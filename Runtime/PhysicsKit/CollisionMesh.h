// The collision form of a mesh: triangles in a search tree, each edge knowing what lies behind it, or the convex hull
// of the points. It never changes once it is cooked, so any number of shapes share it, and any thread may cook.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <cstdint>
#include <memory>
#include <span>

struct CollisionMeshData;

class CollisionMesh {
public:
    /// `triangles` holds three indices for each. A triangle's front is the side from which its corners run against the
    /// clock in a right-handed view: (b - a) x (c - a) points away from it. `mirrored` turns that round, for points
    /// that went through a mirroring scale. Reports an error and answers null when nothing of the mesh has an area.
    static std::shared_ptr<const CollisionMesh>
    CookTriangles(std::span<const Vector3f> points, std::span<const uint32_t> triangles, bool mirrored = false);

    /// The hull of the points that `triangles` uses. Flat points get a thin hull. Reports an error and answers null
    /// when they lie on a line.
    static std::shared_ptr<const CollisionMesh> CookConvex(std::span<const Vector3f> points,
                                                           std::span<const uint32_t> triangles);

    ~CollisionMesh();
    CollisionMesh(const CollisionMesh&) = delete;
    CollisionMesh& operator=(const CollisionMesh&) = delete;

    bool IsConvex() const;

    /// For the physics kit only.
    const CollisionMeshData& GetData() const { return *m_Data; }

private:
    explicit CollisionMesh(std::unique_ptr<CollisionMeshData> data);

    std::unique_ptr<CollisionMeshData> m_Data;
};
