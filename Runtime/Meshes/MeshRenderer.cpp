#include "Runtime/Meshes/MeshRenderer.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

const SubMesh& GetSubMeshOfSubset(const Mesh& mesh, int subsetIndex) {
    const int last = mesh.GetSubMeshCount() - 1;
    return mesh.GetSubMesh(subsetIndex < 0 ? last : std::min(subsetIndex, last));
}

void MeshRenderer::InitializeClass() {
    RegisterMessage<MeshRenderer, "OnDidModifyMeshBounds", &MeshRenderer::BoundsChanged>();
    RegisterMessage<MeshRenderer, "OnDidModifyMesh", &MeshRenderer::MeshChanged>();
    RegisterMessage<MeshRenderer, "OnDidModifyMeshDelete", &MeshRenderer::MeshDeleted>();
}

void MeshRenderer::SetSharedMesh(Mesh* mesh) {
    if (mesh == m_Mesh) return;
    m_Mesh = mesh;
    m_MeshUserNode.RemoveFromList();
    if (mesh) mesh->AddUser(m_MeshUserNode);
    MeshChanged();
    BoundsChanged();
}

void MeshRenderer::MeshChanged() {
    if (m_ScaledCopy) m_ScaledCopy->isStale = true;
}

void MeshRenderer::SetUnevenScale(const Matrix4x4f* scale) {
    if (!scale || IsStaticallyBatched()) {
        m_ScaledCopy.reset();
        return;
    }
    // A turning object's scale comes out a little different in every frame, the more so the larger it is.
    const float largest =
        std::max({1.0f, std::abs((*scale)(0, 0)), std::abs((*scale)(1, 1)), std::abs((*scale)(2, 2))});
    if (!m_ScaledCopy)
        m_ScaledCopy = std::make_unique<ScaledCopy>();
    else if (MatricesEqualWithin(*scale, m_ScaledCopy->scale, kMathEpsilon * largest))
        return;
    m_ScaledCopy->scale = *scale;
    m_ScaledCopy->isStale = true;
}

Mesh* MeshRenderer::GetMeshToDraw() {
    if (!m_Mesh || !m_ScaledCopy) return m_Mesh;
    if (std::exchange(m_ScaledCopy->isStale, false)) m_ScaledCopy->mesh.CopyTransformed(*m_Mesh, m_ScaledCopy->scale);
    return &m_ScaledCopy->mesh;
}

AABB MeshRenderer::GetLocalAABB() const {
    if (!m_Mesh || m_Mesh->GetSubMeshCount() == 0) return {};
    if (!IsStaticallyBatched()) return m_Mesh->GetBounds();
    MinMaxAABB bounds;
    for (int i = 0; i < GetMaterialCount(); ++i)
        bounds.EncapsulateAABB(GetSubMeshOfSubset(*m_Mesh, GetSubsetIndex(i)).localAABB);
    return bounds.ToAABB();
}

void MeshRenderer::Render(int subsetIndex, const VertexChannelBindings& channels) {
    Mesh* mesh = GetMeshToDraw();
    if (VBO* buffer = mesh ? mesh->GetVertexBuffer(channels.GetChannelMask()) : nullptr)
        buffer->DrawIndexed(channels, GetSubMeshOfSubset(*mesh, subsetIndex).range);
}

int MeshRenderer::GetStaticBatchKey() const { return IsStaticallyBatched() && m_Mesh ? m_Mesh->GetInstanceID() : 0; }

template <class TransferFunction> void MeshRenderer::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(MeshRenderer)

} // namespace Nuvak
