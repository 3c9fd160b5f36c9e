// The world of all rigid bodies: its settings, its fixed step, and the questions that can be asked of it.
//
// A step simulates, gives each body that moved its pose, fathers before children, and then tells scripts what touched
// and what broke. Between steps, bodies that ask for it are shown where they would be at the frame's time.
#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/LayerPairs.h"
#include "Runtime/Dynamics/PhysicsMessages.h"
#include "Runtime/Dynamics/RaycastHit.h"
#include "Runtime/PhysicsKit/PhysicsScene.h"

#include <array>
#include <vector>

namespace Nuvak {

class CharacterController;
class PhysicMaterial;

class PhysicsManager : public GlobalGameManager {
    DECLARE_CLASS(PhysicsManager, GlobalGameManager)
public:
    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;

    // In the order of a frame.
    /// Takes back what AfterFixedSteps showed, so that scripts find bodies where they are.
    void BeforeFixedSteps();
    void FixedStep();
    void AfterFixedSteps();
    void AfterUpdate();
    void BeforeRendering();

    /// Between two levels, so that the new one plays the same whatever came before it.
    void ResetScene();

    const Vector3f& GetGravity() const { return m_Scene.settings.gravity; }
    /// The length of a frame, averaged over about the last hundred.
    float GetSmoothedDeltaTime() const { return m_SmoothedDeltaTime; }
    void IgnoreLayerCollision(int layer1, int layer2, bool ignore);

    // Each asks the colliders of the layers whose bits are set. Directions are unit vectors; distances may be infinite.
    bool RaycastTest(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layers) const;
    /// The nearest hit. `hit` stays as it is when there is none.
    bool Raycast(const Vector3f& origin, const Vector3f& direction, float distance, RaycastHit& hit,
                 uint32_t layers) const;
    /// The colliders that a ball reaches into. The answer lasts until the next call.
    std::span<Collider* const> OverlapSphere(const Vector3f& center, float radius, uint32_t layers);

    // For the components of this room.
    PhysicsScene& GetScene() { return m_Scene; }
    PhysicsMessages& GetMessages() { return m_Messages; }
    float GetMaxAngularVelocity() const { return m_MaxAngularVelocity; }
    bool GetRaycastsHitTriggers() const { return m_RaycastsHitTriggers; }
    /// Whether the changes of transforms that are told right now come from the simulation itself.
    bool IsWritingPoses() const { return m_IsWritingPoses; }
    /// `depth` is the number of the body's ancestors.
    void AddToDepthBucket(int depth, ListNode<Rigidbody>& body);
    void AddController(ListNode<CharacterController>& controller) { m_Controllers.push_back(controller); }
    /// Gives the default material's surface to the colliders that have no material.
    void LoadDefaultMaterial();

private:
    template <class Write> void WritePoses(Write write);

    PhysicsScene m_Scene; // holds some of the stored settings
    PPtr<PhysicMaterial> m_DefaultMaterial;
    float m_MaxAngularVelocity = BodySettings().maxAngularVelocity;
    bool m_RaycastsHitTriggers = true;
    LayerPairs m_LayerCollisionMatrix;

    PhysicsMessages m_Messages{m_Scene};
    std::array<List<Rigidbody>, 64> m_DepthBuckets;
    List<CharacterController> m_Controllers;
    float m_SmoothedDeltaTime = 0;
    bool m_IsWritingPoses = false;
    std::vector<Rigidbody*> m_WrittenBodies;
    std::vector<ShapeId> m_OverlappedShapes;
    std::vector<Collider*> m_OverlappedColliders;
};

inline PhysicsManager& GetPhysicsManager() { return *GetManager<PhysicsManager>(); }
inline PhysicsScene& GetPhysicsScene() { return GetPhysicsManager().GetScene(); }

} // namespace Nuvak
