#pragma once

#include "Runtime/Dynamics/Collider.h"

namespace Nuvak {

class Mesh;

/// The triangles of a mesh, or the hull around them, as they were when its shape was made. Colliders without a scale
/// share what the mesh has cooked; a scaled one cooks its own. Triangles on a body that moves freely act as their hull.
class MeshCollider : public Collider {
    DECLARE_CLASS(MeshCollider, Collider)
public:
    static void InitializeClass();

    Checked<Mesh> GetSharedMesh() const;
    /// The mesh that it has already is not cooked again. To take up its changes, set null first.
    void SetSharedMesh(Mesh* mesh);
    // These two make the shape anew, of the mesh as it is now.
    void SetConvex(bool convex);
    /// Round shapes always roll over a mesh as over one surface, whatever this says.
    void SetSmoothSphereCollisions(bool smooth);

    void CheckConsistency() override;
    void ResetToDefaults() override;
    void Deactivate(DeactivateMode mode) override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    bool CanKeepCookedMesh(const Mesh& mesh, const Matrix3x3f& scale) const;
    void ForgetCookedMesh();
    void MeshDeleted();

    bool m_SmoothSphereCollisions = false;
    bool m_Convex = false;
    PPtr<Mesh> m_Mesh;

    std::shared_ptr<const CollisionMesh> m_Cooked;
    struct {
        int meshID = 0;
        uint32_t revision = 0;
        bool convex = false;
        Matrix3x3f scale;
    } m_CookedFrom;
    ListNode<Object> m_MeshNode{*this};
};

} // namespace Nuvak
