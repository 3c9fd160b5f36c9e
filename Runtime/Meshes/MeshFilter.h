#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Meshes/Mesh.h"

namespace Nuvak {

/// Names the mesh of a game object, and hands it to the components that draw it.
class MeshFilter : public Component {
    DECLARE_CLASS(MeshFilter, Component)
public:
    static void InitializeClass();

    /// The mesh as it is, which others may use too. Null without one.
    Checked<Mesh> GetSharedMesh() const { return m_Mesh; }
    /// A mesh that only this filter has, to be changed: the first call copies the shared one. Never null.
    Checked<Mesh> GetMesh();
    void SetMesh(Mesh* mesh);

    void Awake(AwakeMode mode) override;

private:
    void AssignMeshToRenderers();

    PPtr<Mesh> m_Mesh;
};

} // namespace Nuvak
