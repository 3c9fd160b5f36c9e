#pragma once

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/Renderer.h"

#include <memory>

namespace Nuvak {

/// Draws the mesh that the MeshFilter beside it names, one submesh with each material. For an object with an uneven
/// scale it draws a copy that has the scale in its vertices, so that the normals stand right, also in a batch.
class MeshRenderer : public Renderer {
    DECLARE_CLASS(MeshRenderer, Renderer)
public:
    static void InitializeClass();

    /// For the filter.
    void SetSharedMesh(Mesh* mesh);
    /// What goes with the world matrix of the visibility node; null without a mesh.
    Mesh* GetMeshToDraw();

    AABB GetLocalAABB() const override;
    void Render(int subsetIndex, const VertexChannelBindings& channels) override;
    int GetStaticBatchKey() const override;

protected:
    void SetUnevenScale(const Matrix4x4f* scale) override;

private:
    struct ScaledCopy {
        Matrix4x4f scale;
        Mesh mesh; // has no instance ID: nobody else can find it
        bool isStale = true;
    };

    void MeshChanged();
    void MeshDeleted() { SetSharedMesh(nullptr); }

    Mesh* m_Mesh = nullptr;
    std::unique_ptr<ScaledCopy> m_ScaledCopy;
    ListNode<Object> m_MeshUserNode{*this};
};

/// The submesh that a subset means: the last one where the mesh has too few. The mesh must have one.
const SubMesh& GetSubMeshOfSubset(const Mesh& mesh, int subsetIndex);

} // namespace Nuvak
