// What every component that draws has in common: its materials, its place in the scene, and whether it is seen.
//
// A renderer enters the scene at the next SyncAllPendingWithScene and leaves it at once. It is visible from the moment
// a camera sees it until it leaves the scene, or until a frame has passed in which none did. Scripts hear of both,
// always in turn.
#pragma once

#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/BaseClasses/WalkedList.h"
#include "Runtime/Math/AABB.h"
#include "Runtime/Scripting/ScriptArray.h"
#include "Runtime/Shaders/Material.h"

namespace Nuvak {

class VisibilityWatcher;
class Scene;

/// How a renderer stood when a camera saw it last: all that sorting, lighting and drawing read.
struct VisibilityNode {
    Matrix4x4f worldMatrix; ///< has no scale where that is uneven: the geometry has to carry such a scale itself
    float inverseScale = 1; ///< of that matrix
    int transformType = 0;  ///< the ScaleType bits but ScaleTypeUnit
    AABB localBounds;       ///< in the space that the matrix starts from
    AABB worldBounds;
    uint32_t layerMask = 0;
};

class Renderer : public Component {
    DECLARE_CLASS(Renderer, Component)
public:
    Renderer() = default;
    ~Renderer() override;
    static void InitializeClass();

    bool GetEnabled() const { return m_Enabled; }
    void SetEnabled(bool enabled);

    // Each material draws one subset of the geometry.
    int GetMaterialCount() const { return static_cast<int>(m_Materials.size()); }
    void SetMaterialCount(int count);
    int GetSubsetIndex(int materialIndex) const;
    /// The material as it is, which others may use too. Null where there is none.
    Checked<Material> GetSharedMaterial(int index = 0) const;
    /// A material that only this renderer has, to be changed: the first call copies the shared one, or the default
    /// material where there is none. The copy outlives the renderer, until the next level, since others may have it by
    /// then. So many things that come and go in a few colours share a material for each, by SetMaterial.
    Checked<Material> GetMaterial(int index = 0);
    ScriptArray<Material*> GetMaterials();
    /// The list grows as far as needed.
    void SetMaterial(Material* material, int index = 0);

    /// -1 for none.
    int GetLightmapIndex() const { return m_LightmapIndex == kNoLightmap ? -1 : m_LightmapIndex; }
    void SetLightmapIndex(int index);
    bool IsLightmapped() const;
    /// Where the object lies in its lightmap: scale in x and y, offset in z and w.
    const Vector4f& GetLightmapTilingOffset() const { return m_LightmapTilingOffset; }

    virtual AABB GetLocalAABB() const = 0;
    virtual AABB GetWorldAABB() const;

    bool HasSomethingToDraw() const { return m_HasSomethingToDraw; }
    bool IsVisible() const { return m_VisiblePlace.IsTaken(); }
    /// Says something only while the renderer is visible.
    const VisibilityNode& GetVisibilityNode() const { return m_Node; }
    /// It hears when IsVisible changes, and of the renderer's end.
    void SetWatcher(VisibilityWatcher* watcher) { m_Watcher = watcher; }
    bool HasWatcher() const { return m_Watcher; }
    bool WantsWillRenderObject() const { return m_WantsWillRenderObject; }

    /// Draws one subset with the pass and the world matrix that the caller has set.
    virtual void Render(int subsetIndex, const VertexChannelBindings& channels) = 0;
    /// The same for all renderers that draw parts of one combined mesh, 0 for others.
    virtual int GetStaticBatchKey() const { return 0; }

    /// Brings all renderers into the scene that wait for it.
    static void SyncAllPendingWithScene();

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;
    void CheckConsistency() override;
    void Reset() override;
    void SupportedMessagesDidChange(int messages) override;

protected:
    enum StartsEmpty { kNothingToDraw };
    explicit Renderer(StartsEmpty) : m_HasSomethingToDraw(false) {}

    /// A second switch beside the enabled flag, for renderers that have nothing to draw at times.
    void SetVisible(bool visible);
    /// GetLocalAABB has another answer now.
    void BoundsChanged();
    /// Its geometry is part of a combined mesh, which stands in the space of the batch's root.
    bool IsStaticallyBatched() const { return !m_SubsetIndices.empty(); }
    /// All but the world bounds and the layer.
    virtual void FillVisibilityNode(VisibilityNode& node);
    /// Tells the part of the scale that the node's world matrix lacks; null when it lacks nothing.
    virtual void SetUnevenScale(const Matrix4x4f*) {}

private:
    friend Scene;
    static constexpr uint8_t kNoLightmap = 255;

    /// Null for the space of the world.
    const Transform* GetSpace() const;
    void UpdateSceneMembership();
    void LeaveScene();
    void SendVisibilityMessage();
    void ValidateSubsetIndices();

    bool m_Enabled = true;
    bool m_CastShadows = true;
    bool m_ReceiveShadows = true;
    uint8_t m_LightmapIndex = kNoLightmap;
    Vector4f m_LightmapTilingOffset = {1, 1, 0, 0};
    std::vector<PPtr<Material>> m_Materials;
    std::vector<uint32_t> m_SubsetIndices; // empty, or one for each material
    PPtr<Transform> m_StaticBatchRoot;

    bool m_HasSomethingToDraw = true;
    bool m_WantsWillRenderObject = false;
    bool m_WasSeenThisFrame = false;
    bool m_IsNodeStale = true;
    VisibilityNode m_Node;
    Scene* m_Scene = nullptr; // that it is in
    VisibilityWatcher* m_Watcher = nullptr;
    ListPlace m_ScenePlace, m_VisiblePlace;
    ListNode<Renderer> m_PendingNode{*this};
};

/// Makes the device draw from the space of this matrix, with normals and front faces as its kind of scale needs them.
void SetupObjectMatrix(const Matrix4x4f& worldMatrix, int transformType);

} // namespace Nuvak
