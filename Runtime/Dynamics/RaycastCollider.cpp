#include "Runtime/Dynamics/RaycastCollider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Meshes/LocalAABB.h"

namespace Nuvak {

void RaycastCollider::SetLength(float length) {
    m_Length = length;
    UpdateGeometry();
    UpdatePose(); // its top stays at the centre
}

void RaycastCollider::SetCenter(const Vector3f& center) {
    m_Center = center;
    UpdatePose();
}

void RaycastCollider::Reset() {
    Super::Reset();
    const AABB bounds = GetBoundsToFit(*this, {{}, Vector3f::kOne});
    SetLength(bounds.extent.y);
    SetCenter(bounds.center);
}

std::optional<ShapeGeometry> RaycastCollider::MakeGeometry(const Transform& transform) {
    constexpr float kTriggerRadius = 0.05f;
    return CapsuleGeometry{.radius = GetIsTrigger() ? kTriggerRadius : kMathEpsilon,
                           .height = std::max(std::abs(m_Length * transform.GetLossyScale().y), kMathEpsilon),
                           .hasMass = false};
}

PhysicsPose RaycastCollider::GetLocalPose() const {
    return {m_Center - Vector3f::kUp * (m_Length / 2), AxisAngleToQuaternion(Vector3f::kRight, kPi)};
}

template <class TransferFunction> void RaycastCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Align();
    transfer.Transfer(m_Center, "m_Center");
    transfer.Transfer(m_Length, "m_Length");
}

IMPLEMENT_CLASS(RaycastCollider)

} // namespace Nuvak
