// The collision form of a mesh: triangles in a search tree, each edge knowing what lies behind it, or the convex hull
// of the points. Cooking checks a mesh and reduces it to what can be touched; a collision mesh is made of the cooked
// bytes. It never changes, so any number of shapes share it, and any thread may do both steps.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <cstdint>
#include <memory>
#include <span>

namespace Nuvak {

class MemoryStream;
struct CollisionMeshData;

struct MeshDescription {
    std::span<const Vector3f> points;
    /// Three indices for each. (b - a) x (c - a) points away from a triangle's front.
    std::span<const uint32_t> triangles;
    bool isConvex = false;   ///< takes the hull of the points that the triangles use
    bool isMirrored = false; ///< the points went through a mirroring scale, which swaps front and back
};

class CollisionMesh {
public:
    /// False, with an error reported and nothing stored, for a mesh without any area. The hull of flat points is
    /// reported too, but becomes a thin plate.
    static bool Cook(const MeshDescription& mesh, MemoryStream& stream);
    /// Null for a stream that holds no cooked mesh.
    static std::shared_ptr<const CollisionMesh> Create(MemoryStream& stream);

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

} // namespace Nuvak
