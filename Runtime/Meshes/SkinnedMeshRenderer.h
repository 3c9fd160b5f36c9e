// Draws a mesh whose vertices follow bones: transforms that something else moves.
//
// The vertices are moved on the processor, into a buffer of the renderer's own, and stand there in the space of its
// position and rotation. That happens once a frame for all renderers together, one job each, but only for those that
// are seen or whose bounds are asked for; one that comes into view catches up when it is drawn.
//
// No model file has skin. A game's own is a `Mesh` with all its arrays, written by a program into a .yaml of
// Content/Models: m_Skin has {"weight[0]": 1, "boneIndex[0]": 0} for each vertex, and m_BindPose a matrix of e00 to e33
// for each bone.
#pragma once

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/MeshSkinning.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

class JobScheduler;

class SkinnedMeshRenderer : public Renderer {
    DECLARE_CLASS(SkinnedMeshRenderer, Renderer)
public:
    static void InitializeClass();

    /// After the bones have moved, before the cameras draw.
    static void UpdateAllSkinning(JobScheduler& jobs);

    /// How many bones move a vertex: 1, 2 or 4.
    int GetQuality() const;

    AABB GetLocalAABB() const override;
    void Render(int subsetIndex, const VertexChannelBindings& channels) override;

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;

protected:
    void FillVisibilityNode(VisibilityNode& node) override;

private:
    void UpdateCachedMesh();
    void MeshChanged() { m_IsBufferStale = true; }
    void MeshDeleted();

    // Only the middle step may run on another thread.
    bool PrepareSkin(uint32_t channels);
    void Deform();
    void CompleteSkin();
    void SkinImmediate(uint32_t channels);

    bool SetUpBuffer(uint32_t channels);
    bool GatherBones();
    void SetBounds(const AABB& bounds);
    bool WantsBounds() const { return m_DirtyAABB || m_UpdateWhenOffscreen; }

    PPtr<Mesh> m_Mesh;
    std::vector<PPtr<Transform>> m_Bones; // one for each bind pose of the mesh
    int m_Quality = 0;                    // 0 for that of the quality settings
    bool m_UpdateWhenOffscreen = false;   // the bounds follow the bones
    AABB m_AABB;
    bool m_DirtyAABB = true;

    Mesh* m_CachedMesh = nullptr;
    ListNode<Object> m_MeshUserNode{*this};
    ListNode<SkinnedMeshRenderer> m_ActiveNode{*this};

    VBO m_Buffer{VBO::kClientMemory};
    uint32_t m_UsedChannels = ChannelMask(kChannelVertex); // only grows
    bool m_IsBufferStale = true;
    bool m_IsPosed = false;                // for this frame
    std::vector<std::byte> m_RestVertices; // laid out like the buffer
    SkinInfluences m_Influences;
    std::vector<Matrix4x4f> m_BoneMatrices;
    SkinMeshInfo m_Job;
    AABB m_DeformedBounds;
};

} // namespace Nuvak
