#include "Runtime/Dynamics/PrimitiveColliders.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Meshes/LocalAABB.h"

namespace Nuvak {

namespace {

/// A box around something flat is a thin plate.
constexpr float kLeastHalfExtent = 0.005f;

/// What a collider has when nothing is drawn beside it.
constexpr AABB kUnitCube = {{}, {0.5f, 0.5f, 0.5f}};

} // namespace

// Box

void BoxCollider::SetSize(const Vector3f& size) {
    m_Size = size;
    UpdateGeometry();
}

void BoxCollider::SetCenter(const Vector3f& center) {
    m_Center = center;
    UpdatePose();
}

void BoxCollider::Reset() {
    Super::Reset();
    const AABB bounds = GetBoundsToFit(*this, kUnitCube);
    m_Size = bounds.extent * 2;
    m_Center = bounds.center;
}

std::optional<ShapeGeometry> BoxCollider::MakeGeometry(const Transform& transform) {
    return BoxGeometry{Max(Abs(Scale(m_Size, transform.GetLossyScale())) / 2, Vector3f::kOne * kLeastHalfExtent)};
}

template <class TransferFunction> void BoxCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Size, "m_Size");
    transfer.Transfer(m_Center, "m_Center");
}

// Sphere

void SphereCollider::SetRadius(float radius) {
    m_Radius = radius;
    UpdateGeometry();
}

void SphereCollider::SetCenter(const Vector3f& center) {
    m_Center = center;
    UpdatePose();
}

void SphereCollider::Reset() {
    Super::Reset();
    const AABB bounds = GetBoundsToFit(*this, kUnitCube);
    m_Radius = std::max({bounds.extent.x, bounds.extent.y, bounds.extent.z});
    m_Center = bounds.center;
}

AABB SphereCollider::GetBounds() const {
    if (GetShape()) return Super::GetBounds();
    const Transform& transform = *GetComponent<Transform>();
    return {transform.TransformPoint(m_Center), Vector3f::kOne * GetScaledRadius(transform)};
}

std::optional<ShapeGeometry> SphereCollider::MakeGeometry(const Transform& transform) {
    return SphereGeometry{GetScaledRadius(transform)};
}

float SphereCollider::GetScaledRadius(const Transform& transform) const {
    const Vector3f scale = Abs(transform.GetLossyScale());
    return std::max(std::abs(m_Radius) * std::max({scale.x, scale.y, scale.z}), kMathEpsilon);
}

template <class TransferFunction> void SphereCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Radius, "m_Radius");
    transfer.Transfer(m_Center, "m_Center");
}

// Capsule

CapsuleGeometry MakeScaledCapsule(float radius, float height, const Vector3f& scale) {
    radius *= std::max(std::abs(scale.x), std::abs(scale.z));
    return {std::max(radius, kMathEpsilon), std::max(std::abs(height * scale.y) - 2 * radius, kMathEpsilon)};
}

void CapsuleCollider::SetRadius(float radius) {
    m_Radius = radius;
    const ShapeGeometry* geometry = GetGeometry();
    if (!geometry) return UpdateGeometry();
    CapsuleGeometry capsule = MakeScaledCapsule(m_Radius, m_Height, GetComponent<Transform>()->GetLossyScale());
    capsule.height = std::get<CapsuleGeometry>(*geometry).height;
    SetGeometry(capsule);
}

void CapsuleCollider::SetHeight(float height) {
    m_Height = height;
    UpdateGeometry();
}

void CapsuleCollider::SetDirection(int direction) {
    m_Direction = direction;
    UpdatePose();
}

void CapsuleCollider::SetCenter(const Vector3f& center) {
    m_Center = center;
    UpdatePose();
}

void CapsuleCollider::Reset() {
    Super::Reset();
    const AABB bounds = GetBoundsToFit(*this, kUnitCube);
    m_Radius = std::max(bounds.extent.x, bounds.extent.z);
    m_Height = bounds.extent.y * 2;
    m_Center = bounds.center;
}

std::optional<ShapeGeometry> CapsuleCollider::MakeGeometry(const Transform& transform) {
    return MakeScaledCapsule(m_Radius, m_Height, transform.GetLossyScale());
}

enum class CapsuleAxis { X, Y, Z };

PhysicsPose CapsuleCollider::GetLocalPose() const {
    switch (static_cast<CapsuleAxis>(m_Direction)) {
    case CapsuleAxis::X: return {m_Center, AxisAngleToQuaternion(Vector3f::kForward, kPi / 2)};
    case CapsuleAxis::Z: return {m_Center, AxisAngleToQuaternion(Vector3f::kRight, kPi / 2)};
    default: return {m_Center, {}};
    }
}

template <class TransferFunction> void CapsuleCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Radius, "m_Radius");
    transfer.Transfer(m_Height, "m_Height");
    TransferMode<CapsuleAxis>(transfer, m_Direction, "m_Direction");
    transfer.Transfer(m_Center, "m_Center");
}

IMPLEMENT_CLASS(BoxCollider)
IMPLEMENT_CLASS(SphereCollider)
IMPLEMENT_CLASS(CapsuleCollider)

} // namespace Nuvak
