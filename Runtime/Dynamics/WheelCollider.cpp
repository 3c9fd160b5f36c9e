#include "Runtime/Dynamics/WheelCollider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Meshes/LocalAABB.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

/// Also one that is just entering or leaving the scene together with the wheel.
bool HasBodyAbove(const Transform* transform) {
    return transform && (transform->GetComponent<Rigidbody>() || HasBodyAbove(transform->GetParent()));
}

} // namespace

void WheelCollider::InitializeClass() {
    RegisterMessage<WheelCollider, "ForceRecreateCollider", &WheelCollider::AttachToNewBody>();
}

void WheelCollider::SetTorques(float motor, float brake) {
    GetPhysicsScene().SetWheelTorques(GetShape(), motor, brake);
}

float WheelCollider::GetSpin() const { return GetPhysicsScene().GetWheelSpin(GetShape()); }

void WheelCollider::Reset() {
    Super::Reset();
    const AABB bounds = GetBoundsToFit(*this, {{}, Vector3f::kOne});
    m_Center = bounds.center;
    m_Radius = bounds.extent.y;
    m_SuspensionDistance = bounds.extent.y * 0.1f;
    m_ForwardFriction = m_SidewaysFriction = {};
    UpdateShape();
}

std::optional<ShapeGeometry> WheelCollider::MakeGeometry(const Transform& transform) {
    const auto scale = [&](float size) { return std::max(std::abs(size * transform.GetLossyScale().y), kMathEpsilon); };
    return WheelGeometry{.radius = scale(m_Radius),
                         .travel = scale(m_SuspensionDistance),
                         .spring = m_SuspensionSpring.spring,
                         .damper = m_SuspensionSpring.damper,
                         .restCompression = m_SuspensionSpring.targetPosition,
                         .mass = std::max(m_Mass, kMathEpsilon),
                         .forward = m_ForwardFriction,
                         .sideways = m_SidewaysFriction};
}

void WheelCollider::CreateShape() {
    SetIsTrigger(false);
    if (FindAttachedRigidbody()) {
        m_HasComplained = false;
        return Super::CreateShape();
    }
    if (!HasBodyAbove(GetComponent<Transform>()) && !std::exchange(m_HasComplained, true))
        ReportMessage("WheelCollider requires an attached Rigidbody to function.", kLogError, GetInstanceID());
}

/// Other colliders have a shape already, which only changes hands.
void WheelCollider::AttachToNewBody() {
    if (FindAttachedRigidbody() != GetRigidbody()) RecreateShape();
}

void WheelCollider::UpdateShape() {
    if (!GetShape() && !FindAttachedRigidbody()) return;
    UpdatePose();
    UpdateGeometry();
    PhysicsScene& scene = GetPhysicsScene();
    scene.WakeUp(scene.GetActor(GetShape()));
}

template <class TransferFunction> void WheelCollider::Transfer(TransferFunction& transfer) {
    Component::Transfer(transfer); // a wheel stores no material, and is never a trigger
    transfer.Transfer(m_Center, "m_Center");
    transfer.Transfer(m_Radius, "m_Radius");
    transfer.Transfer(m_SuspensionDistance, "m_SuspensionDistance");
    transfer.Transfer(m_SuspensionSpring, "m_SuspensionSpring");
    transfer.Transfer(m_Mass, "m_Mass");
    transfer.Transfer(m_ForwardFriction, "m_ForwardFriction");
    transfer.Transfer(m_SidewaysFriction, "m_SidewaysFriction");
}

IMPLEMENT_CLASS(WheelCollider)

} // namespace Nuvak
