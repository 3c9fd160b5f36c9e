#include "Runtime/Terrain/TerrainCollider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Terrain/TerrainData.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

void TerrainCollider::Awake(AwakeMode mode) {
    ReleaseShape(); // it may have another terrain now, with other trees
    Super::Awake(mode);
}

std::optional<ShapeGeometry> TerrainCollider::MakeGeometry(const Transform&) {
    TerrainData* terrain = m_TerrainData;
    if (!terrain || !terrain->GetHeightmap().GetHeightField()) return std::nullopt;
    return MeshGeometry{terrain->GetHeightmap().GetHeightField()};
}

PhysicsPose TerrainCollider::GetWorldPose() const { return {GetComponent<Transform>()->GetPosition(), {}}; }

/// The terrain's own goes first.
MaterialId TerrainCollider::GetSceneMaterial() const {
    TerrainData* terrain = m_TerrainData;
    PhysicMaterial* material = terrain ? terrain->GetHeightmap().GetDefaultPhysicMaterial() : nullptr;
    return material ? material->GetSceneMaterial() : Super::GetSceneMaterial();
}

void TerrainCollider::CreateShape() {
    TerrainData* terrain = m_TerrainData;
    if (!terrain) return;
    Super::CreateShape();
    terrain->GetHeightmap().AddCollider(m_HeightmapNode);
    if (m_CreateTreeColliders) CreateTrees(*terrain);
}

void TerrainCollider::ReleaseShape() {
    Super::ReleaseShape();
    ReleaseTrees();
    m_HeightmapNode.RemoveFromList();
}

void TerrainCollider::UpdatePose() {
    Super::UpdatePose();
    const Vector3f origin = GetWorldPose().position;
    for (const TreeActor& tree : m_Trees) GetPhysicsScene().SetPose(tree.actor, {origin + tree.place, {}});
}

void TerrainCollider::CreateTrees(TerrainData& terrain) {
    const TreeDatabase& trees = terrain.GetTreeDatabase();
    const Vector3f size = terrain.GetHeightmap().GetSize();
    for (const TreeInstance& tree : trees.GetInstances()) {
        if (tree.index < 0 || tree.index >= std::ssize(trees.GetPrototypes())) {
            ReportMessage("Prototype for tree missing.", kLogError, GetInstanceID());
            continue;
        }
        const GameObject* prefab = trees.GetPrototypes()[tree.index].prefab;
        if (const CapsuleCollider* trunk = prefab ? prefab->GetComponent<CapsuleCollider>().Get() : nullptr)
            CreateTree(tree, Scale(size, tree.position), *trunk);
    }
}

void TerrainCollider::CreateTree(const TreeInstance& tree, const Vector3f& foot, const CapsuleCollider& trunk) {
    const Vector3f scale = {tree.widthScale, tree.heightScale, tree.widthScale};
    PhysicsScene& scene = GetPhysicsScene();
    const Vector3f place = foot + Scale(trunk.GetCenter(), scale);
    const ActorId actor = scene.CreateStaticActor({GetWorldPose().position + place, {}});
    m_Trees.push_back({actor, place});
    scene.SetContactReporting(actor, GetWantedContactReports(*GetGameObject()));
    scene.CreateShape(actor, {.geometry = MakeScaledCapsule(trunk.GetRadius(), trunk.GetHeight(), scale),
                              .material = Super::GetSceneMaterial(),
                              .layer = trunk.GetGameObject()->GetLayer(),
                              .userData = static_cast<Collider*>(this)});
}

void TerrainCollider::ReleaseTrees() {
    for (const TreeActor& tree : std::exchange(m_Trees, {})) GetPhysicsScene().DestroyActor(tree.actor);
}

template <class TransferFunction> void TerrainCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Align();
    transfer.Transfer(m_TerrainData, "m_TerrainData");
    transfer.Transfer(m_CreateTreeColliders, "m_CreateTreeColliders");
}

IMPLEMENT_CLASS(TerrainCollider)

} // namespace Nuvak
