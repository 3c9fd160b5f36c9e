#pragma once

#include "Runtime/Dynamics/Collider.h"

namespace Nuvak {

/// An upright capsule that stands where its transform is put and pushes bodies aside. It belongs to no rigid body, and
/// stays where it is when one moves its transform. Nothing makes it walk, so how it would is only stored.
class CharacterController : public Collider {
    DECLARE_CLASS(CharacterController, Collider)
public:
    void SetRadius(float radius);
    /// With both caps.
    void SetHeight(float height);

    /// Brings the transform back to the capsule.
    void SyncTransform();

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    Rigidbody* FindAttachedRigidbody() const override { return nullptr; }
    ActorId CreateOwnActor(PhysicsScene& scene, const PhysicsPose& pose) override;
    PhysicsPose GetWorldPose() const override;

    float m_Height = 2;
    float m_Radius = 0.3f;
    float m_SlopeLimit = 45;
    float m_StepOffset = 0.3f;
    float m_SkinWidth = 0.08f;
    float m_MinMoveDistance = 0;
    Vector3f m_Center;

    ListNode<CharacterController> m_ManagerNode{*this};
};

} // namespace Nuvak
