#pragma once

#include "Runtime/Dynamics/Collider.h"

class Mesh;

/// The triangles of a mesh, or the hull around them, as they were when it got the mesh. Colliders without a scale share
/// what the mesh has cooked; a scaled one cooks its own. Triangles on a body that moves freely act as their hull.
class MeshCollider : public Collider {
    DECLARE_CLASS(MeshCollider, Collider)
public:
    static void InitializeClass();

    Mesh* GetSharedMesh() const;
    /// The mesh that it has already is not cooked again. To take up its changes, set null first.
    void SetSharedMesh(Mesh* mesh);
    void SetConvex(bool convex);
    /// Only stored: round shapes always roll over a mesh as over one surface.
    void SetSmoothSphereCollisions(bool smooth) { m_SmoothSphereCollisions = smooth; }

    void ResetToDefaults() override;
    void Deactivate(DeactivateMode mode) override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    void ForgetCookedMesh();
    void MeshDeleted();

    bool m_SmoothSphereCollisions = false;
    bool m_Convex = false;
    PPtr<Mesh> m_Mesh;

    std::shared_ptr<const CollisionMesh> m_Cooked;
    Matrix3x3f m_CookedScale;
    ListNode<Object> m_MeshNode{*this};
};
