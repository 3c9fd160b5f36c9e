#pragma once

#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"

#include <memory>
#include <span>

namespace Nuvak {

/// Makes of a mesh what the physics kit needs: its triangles, or the hull around them. Null when they have no area.
class MeshCooker {
public:
    struct Geometry {
        std::span<const Vector3f> vertices;
        std::span<const uint32_t> triangles;
    };

    /// Made once and shared, until the geometry changes.
    std::shared_ptr<const CollisionMesh> GetShared(Geometry geometry, bool convex);
    /// One of its own for a scaled object.
    static std::shared_ptr<const CollisionMesh> Cook(Geometry geometry, bool convex, const Matrix4x4f& scale = {},
                                                     bool mirrors = false);

    void GeometryChanged();
    /// Counts the changes, for those who keep what they cooked.
    uint32_t GetRevision() const { return m_Revision; }

private:
    std::shared_ptr<const CollisionMesh> m_Triangles, m_Hull;
    uint32_t m_Revision = 0;
};

} // namespace Nuvak
