#pragma once

#include "Runtime/Dynamics/Collider.h"
#include "Runtime/Utilities/IntrusiveList.h"

namespace Nuvak {

class CapsuleCollider;
class TerrainData;
struct TreeInstance;

/// The ground of a terrain, from the transform's position on along the world's x and z; rotation and scale don't count.
/// Each of its trees whose prefab has a capsule collider stands on it as a capsule.
class TerrainCollider : public Collider {
    DECLARE_CLASS(TerrainCollider, Collider)
public:
    ~TerrainCollider() override { ReleaseTrees(); }

    void Awake(AwakeMode mode) override;

private:
    struct TreeActor {
        ActorId actor;
        Vector3f place; ///< on the terrain
    };

    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetWorldPose() const override;
    MaterialId GetSceneMaterial() const override;
    void CreateShape() override;
    void ReleaseShape() override;
    void UpdatePose() override;

    void CreateTrees(TerrainData& terrain);
    void CreateTree(const TreeInstance& tree, const Vector3f& foot, const CapsuleCollider& trunk);
    void ReleaseTrees();

    PPtr<TerrainData> m_TerrainData;
    bool m_CreateTreeColliders = true;

    ListNode<Collider> m_HeightmapNode{*this};
    std::vector<TreeActor> m_Trees;
};

} // namespace Nuvak
