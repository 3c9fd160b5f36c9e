#include "Runtime/Meshes/MeshFilter.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Meshes/MeshRenderer.h"

namespace Nuvak {

void MeshFilter::InitializeClass() {
    RegisterMessage<MeshFilter, "OnDidAddComponent", &MeshFilter::AssignMeshToRenderers>();
}

Checked<Mesh> MeshFilter::GetMesh() {
    Mesh* mesh = Mesh::InstantiateMesh(m_Mesh, *this);
    SetMesh(mesh);
    return mesh;
}

void MeshFilter::SetMesh(Mesh* mesh) {
    m_Mesh = mesh;
    AssignMeshToRenderers();
}

void MeshFilter::AssignMeshToRenderers() {
    if (MeshRenderer* renderer = GetComponent<MeshRenderer>()) renderer->SetSharedMesh(m_Mesh);
}

void MeshFilter::Awake(AwakeMode mode) {
    Super::Awake(mode);
    AssignMeshToRenderers();
}

template <class TransferFunction> void MeshFilter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Mesh, "m_Mesh", kKeepWhenCopied);
}

IMPLEMENT_CLASS(MeshFilter)

} // namespace Nuvak
