#include "Runtime/Dynamics/CharacterController.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Meshes/LocalAABB.h"

namespace Nuvak {

void CharacterController::SetRadius(float radius) {
    m_Radius = radius;
    UpdateGeometry();
}

void CharacterController::SetHeight(float height) {
    m_Height = height;
    UpdateGeometry();
}

void CharacterController::Reset() {
    Super::Reset();
    const Vector3f reach = GetBoundsToFit(*this, {{}, {0.5f, 1, 0.5f}}).GetMax();
    m_Radius = std::max(reach.x, reach.z);
    m_Height = 2 * reach.y;
}

std::optional<ShapeGeometry> CharacterController::MakeGeometry(const Transform& transform) {
    return MakeScaledCapsule(m_Radius, m_Height, transform.GetLossyScale());
}

ActorId CharacterController::CreateOwnActor(PhysicsScene& scene, const PhysicsPose& pose) {
    GetPhysicsManager().AddController(m_ManagerNode);
    return scene.CreateBody(pose, {.isKinematic = true});
}

PhysicsPose CharacterController::GetWorldPose() const {
    return {GetComponent<Transform>()->TransformPoint(m_Center), {}};
}

void CharacterController::SyncTransform() {
    if (!GetOwnActor()) return m_ManagerNode.RemoveFromList();
    const Vector3f offset = GetPhysicsScene().GetPose(GetOwnActor()).position - GetWorldPose().position;
    if (offset == Vector3f::kZero) return;
    Transform& transform = *GetComponent<Transform>();
    transform.SetPosition(transform.GetPosition() + offset);
}

template <class TransferFunction> void CharacterController::Transfer(TransferFunction& transfer) {
    Component::Transfer(transfer); // it has no material, is no trigger, and is always enabled
    transfer.SetVersion(2);
    transfer.Align();
    transfer.Transfer(m_Height, "m_Height");
    transfer.Transfer(m_Radius, "m_Radius");
    transfer.Transfer(m_SlopeLimit, "m_SlopeLimit");
    transfer.Transfer(m_StepOffset, "m_StepOffset");
    transfer.Transfer(m_SkinWidth, "m_SkinWidth");
    transfer.Transfer(m_MinMoveDistance, "m_MinMoveDistance");
    transfer.Transfer(m_Center, "m_Center");
}

IMPLEMENT_CLASS(CharacterController)

} // namespace Nuvak
