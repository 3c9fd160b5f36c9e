#include "Runtime/Meshes/SkinnedMeshRenderer.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Meshes/MeshRenderer.h"
#include "Runtime/Utilities/JobScheduler.h"
#include "Runtime/Utilities/LogReporter.h"

#include <bit>

namespace Nuvak {

namespace {

List<SkinnedMeshRenderer>& GetActiveRenderers() {
    static auto* renderers = new List<SkinnedMeshRenderer>; // outlives every renderer with static storage
    return *renderers;
}

VertexLayout GetLayoutOf(uint32_t channels) {
    const auto has = [&](VertexChannel channel) { return (channels & ChannelMask(channel)) != 0; };
    return {has(kChannelNormal) ? VertexLayout::kNormal : VertexLayout::kNone,
            has(kChannelColor) + 2 * has(kChannelTexCoord0) + 2 * has(kChannelTexCoord1)};
}

} // namespace

void SkinnedMeshRenderer::InitializeClass() {
    RegisterMessage<SkinnedMeshRenderer, "OnDidModifyMesh", &SkinnedMeshRenderer::MeshChanged>();
    RegisterMessage<SkinnedMeshRenderer, "OnDidModifyMeshDelete", &SkinnedMeshRenderer::MeshDeleted>();
}

int SkinnedMeshRenderer::GetQuality() const {
    const int quality = m_Quality ? m_Quality : GetManager<QualitySettings>()->GetCurrent().blendWeights;
    return static_cast<int>(std::bit_floor<unsigned>(std::clamp(quality, 1, 4)));
}

// Skinning

bool SkinnedMeshRenderer::SetUpBuffer(uint32_t channels) {
    const auto vertexCount = static_cast<size_t>(m_CachedMesh->GetVertexCount());
    if (channels & ~m_UsedChannels || vertexCount != m_Job.vertexCount || GetQuality() != m_Job.bonesPerVertex)
        m_IsBufferStale = true;
    if (!m_IsBufferStale) return true;

    m_UsedChannels |= channels;
    if (!m_CachedMesh->UploadToVBO(m_UsedChannels, m_Buffer)) return false;
    m_Job.layout = GetLayoutOf(m_Buffer.GetChannelMask());
    m_Job.vertexCount = vertexCount;
    const std::byte* vertices = m_Buffer.MapVertexStream();
    m_RestVertices.assign(vertices, vertices + vertexCount * m_Job.layout.GetSize());
    m_Buffer.UnmapVertexStream();
    m_Job.source = m_RestVertices.data();

    m_Job.bonesPerVertex = GetQuality();
    m_Influences = SkinInfluences(m_CachedMesh->GetBoneWeights(), m_Job.bonesPerVertex);
    m_Job.influences = m_Influences.GetData();
    m_IsBufferStale = false;
    return true;
}

/// A bone that is gone stands at the origin. False when all are, or when they don't fit the mesh.
bool SkinnedMeshRenderer::GatherBones() {
    bool hasAny = false;
    m_BoneMatrices.clear();
    for (const Transform* bone : m_Bones) {
        m_BoneMatrices.push_back(bone ? bone->GetLocalToWorldMatrix() : Matrix4x4f());
        hasAny |= bone != nullptr;
    }
    m_Job.bones = m_BoneMatrices;
    m_Job.bindPoses = m_CachedMesh->GetBindPoses();
    if (!hasAny) return false;
    if (m_Bones.size() == m_Job.bindPoses.size() && m_Bones.size() > m_Influences.GetMaxBoneIndex()) return true;
    ReportMessage("Number of bind poses doesn't match number of bones in skinned mesh.", kLogError, GetInstanceID());
    return false;
}

bool SkinnedMeshRenderer::PrepareSkin(uint32_t channels) {
    m_IsPosed = true;
    const Transform* transform = GetComponent<Transform>();
    const bool hasSkin = m_CachedMesh && !m_CachedMesh->GetBoneWeights().empty();
    if (!transform || !hasSkin || !SetUpBuffer(channels) || !GatherBones()) {
        SetBounds({});
        return false;
    }
    m_Job.rootMatrix = transform->GetWorldTRInverseMatrix();
    m_Job.destination = m_Buffer.MapVertexStream();
    return true;
}

void SkinnedMeshRenderer::Deform() {
    DeformSkinnedMesh(m_Job);
    if (WantsBounds()) m_DeformedBounds = GetVertexBounds(m_Job.layout, m_Job.destination, m_Job.vertexCount);
}

void SkinnedMeshRenderer::CompleteSkin() {
    m_Buffer.UnmapVertexStream();
    if (!WantsBounds()) return;
    const Transform& transform = *GetComponent<Transform>();
    m_DirtyAABB = false;
    SetBounds(
        TransformAABBByMatrix4x4(m_DeformedBounds, transform.GetWorldToLocalMatrix() * transform.GetWorldTRMatrix()));
}

void SkinnedMeshRenderer::SkinImmediate(uint32_t channels) {
    if (!PrepareSkin(channels)) return;
    Deform();
    CompleteSkin();
}

void SkinnedMeshRenderer::UpdateAllSkinning(JobScheduler& jobs) {
    if (GetActiveRenderers().empty()) return;

    // All are prepared before the first job runs: preparing may change a mesh that others share.
    for (SkinnedMeshRenderer& renderer : GetActiveRenderers()) {
        renderer.m_IsPosed = false;
        if (renderer.GetEnabled() && (renderer.IsVisible() || renderer.WantsBounds())) renderer.PrepareSkin(0);
    }
    const auto deform = [](void* renderer) -> void* {
        static_cast<SkinnedMeshRenderer*>(renderer)->Deform();
        return nullptr;
    };
    const int group = jobs.CreateJobGroup();
    for (SkinnedMeshRenderer& renderer : GetActiveRenderers())
        if (renderer.m_Buffer.IsMapped()) jobs.SubmitOrRunJob(group, deform, &renderer);
    jobs.WaitForGroup(group);
    for (SkinnedMeshRenderer& renderer : GetActiveRenderers())
        if (renderer.m_Buffer.IsMapped()) renderer.CompleteSkin();
}

// Drawing

void SkinnedMeshRenderer::SetBounds(const AABB& bounds) {
    m_AABB = bounds;
    BoundsChanged();
}

AABB SkinnedMeshRenderer::GetLocalAABB() const {
    if (m_DirtyAABB) const_cast<SkinnedMeshRenderer*>(this)->SkinImmediate(0); // only fills what it keeps
    return m_AABB;
}

void SkinnedMeshRenderer::FillVisibilityNode(VisibilityNode& node) {
    const Transform* transform = GetComponent<Transform>();
    if (!transform) return Super::FillVisibilityNode(node);
    node.worldMatrix = transform->GetWorldTRMatrix();
    node.inverseScale = 1;
    // Blending shortens the normals, and scaled bones stretch them.
    const int scaleType = transform->GetWorldScaleType();
    const bool normalizes = GetQuality() > 1 || scaleType != ScaleTypeUnit;
    node.transformType = (scaleType & ScaleTypeNegative) | (normalizes ? ScaleTypeNonUniform : 0);
    node.localBounds = TransformAABBByMatrix4x4(GetLocalAABB(),
                                                transform->GetWorldScaleMatrix(ScaleTypeUniform | ScaleTypeNonUniform));
}

void SkinnedMeshRenderer::Render(int subsetIndex, const VertexChannelBindings& channels) {
    if (!m_CachedMesh || m_CachedMesh->GetSubMeshCount() == 0) return;
    if (m_CachedMesh->GetBoneWeights().empty())
        return ReportMessage("SkinnedMeshRenderer requires a mesh with skinning information.", kLogError,
                             GetInstanceID());
    if (!m_IsPosed || m_IsBufferStale || channels.GetChannelMask() & ~m_UsedChannels)
        SkinImmediate(channels.GetChannelMask());
    if (!m_IsBufferStale) m_Buffer.DrawIndexed(channels, GetSubMeshOfSubset(*m_CachedMesh, subsetIndex).range);
}

// Life

void SkinnedMeshRenderer::UpdateCachedMesh() {
    Mesh* mesh = m_Mesh;
    if (std::exchange(m_CachedMesh, mesh) == mesh) return;
    m_MeshUserNode.RemoveFromList();
    if (mesh) mesh->AddUser(m_MeshUserNode);
    MeshChanged();
}

void SkinnedMeshRenderer::MeshDeleted() {
    m_CachedMesh = nullptr;
    m_MeshUserNode.RemoveFromList();
}

void SkinnedMeshRenderer::Awake(AwakeMode mode) {
    Super::Awake(mode);
    UpdateCachedMesh();
    if (IsActive()) GetActiveRenderers().push_back(m_ActiveNode);
}

void SkinnedMeshRenderer::Deactivate(DeactivateMode mode) {
    m_ActiveNode.RemoveFromList();
    m_IsPosed = false;
    Super::Deactivate(mode);
}

template <class TransferFunction> void SkinnedMeshRenderer::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Quality, "m_Quality");
    transfer.Transfer(m_UpdateWhenOffscreen, "m_UpdateWhenOffscreen");
    transfer.Align();
    transfer.Transfer(m_Mesh, "m_Mesh");
    transfer.Transfer(m_Bones, "m_Bones");
    transfer.Transfer(m_AABB, "m_AABB");
    transfer.Transfer(m_DirtyAABB, "m_DirtyAABB");
}

IMPLEMENT_CLASS(SkinnedMeshRenderer)

} // namespace Nuvak
