#include "Runtime/Dynamics/Collider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicMaterial.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

/// Whether the two differ by more than the rounding of a body's turn.
bool Differ(const PhysicsPose& a, const PhysicsPose& b) {
    return !(Distance(a.position, b.position) <= kMathEpsilon * (1 + a.position.Length()) &&
             (a.rotation - b.rotation).Length() <= kMathEpsilon);
}

} // namespace

void Collider::InitializeClass() {
    RegisterMessage<Collider, "OnTransformChanged", &Collider::TransformChanged>();
    RegisterMessage<Collider, "OnLayersChanged", &Collider::LayerChanged>();
    RegisterMessage<Collider, "ForceRecreateCollider", &Collider::BodyAppeared>();
}

Collider* Collider::Of(ShapeId shape) { return static_cast<Collider*>(GetPhysicsScene().GetUserData(shape)); }

Checked<Rigidbody> Collider::GetRigidbody() const {
    const PhysicsScene& scene = GetPhysicsScene();
    return static_cast<Rigidbody*>(scene.GetUserData(scene.GetActor(m_Shape)));
}

GameObject& Collider::GetReceiver() const {
    const Rigidbody* body = GetRigidbody();
    return *(body ? body->GetGameObject() : GetGameObject());
}

AABB Collider::GetBounds() const {
    return m_Shape ? GetPhysicsScene().GetBounds(m_Shape) : AABB{GetComponent<Transform>()->GetPosition(), {}};
}

// Life

void Collider::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_IsAwake = IsActive();
    if (!m_Shape || !m_IsAwake || !m_Enabled || FindAttachedRigidbody() != GetRigidbody()) return RecreateShape();

    // The shape stays, so that its touches go on.
    GetPhysicsScene().SetMaterial(m_Shape, GetSceneMaterial());
    SetIsTrigger(m_IsTrigger);
    UpdatePose();
    UpdateGeometry();
}

void Collider::Deactivate(DeactivateMode mode) {
    Super::Deactivate(mode);
    m_IsAwake = false;
    ReleaseShape();
}

void Collider::WillDestroy() {
    Super::WillDestroy();
    if (m_WasInScene) GetPhysicsManager().GetMessages().EndTouchesOf(*this);
}

// The shape

void Collider::RecreateShape() {
    ReleaseShape();
    if (m_IsAwake && m_Enabled) CreateShape();
}

void Collider::CreateShape() {
    const ReportOwner owner(this);
    const std::optional<ShapeGeometry> geometry = MakeValidGeometry();
    if (!geometry) return;
    PhysicsScene& scene = GetPhysicsScene();
    ShapeSettings shape = {.geometry = *geometry,
                           .material = GetSceneMaterial(),
                           .layer = GetGameObject()->GetLayer(),
                           .isTrigger = m_IsTrigger,
                           .hitByRays = IsHitByRays(),
                           .userData = this};
    m_WasInScene = true;
    if (const Rigidbody* body = FindAttachedRigidbody()) {
        shape.localPose = GetPoseOn(*body);
        m_Shape = scene.CreateShape(body->GetActor(), shape);
        RefreshAttachedMass();
    } else {
        m_OwnActor = CreateOwnActor(scene, GetWorldPose());
        m_Shape = scene.CreateShape(m_OwnActor, shape);
        scene.SetContactReporting(m_OwnActor, GetWantedContactReports(*GetGameObject()));
    }
}

void Collider::ReleaseShape() {
    if (!m_Shape && !m_OwnActor) return;
    Rigidbody* body = GetRigidbody();
    PhysicsScene& scene = GetPhysicsScene();
    scene.DestroyActor(std::exchange(m_OwnActor, {}));
    scene.DestroyShape(std::exchange(m_Shape, {}));
    // The colliders that are left share the whole mass, so the body balances as it looks now, whatever it had before.
    if (body) body->UpdateMassDistribution();
}

std::optional<ShapeGeometry> Collider::MakeValidGeometry() {
    std::optional<ShapeGeometry> geometry = MakeGeometry(*GetComponent<Transform>());
    if (!geometry || HasSize(*geometry)) return geometry;
    ReportMessage("This collider has some illegal parameters. Choose 'Reset' in the component popup menu to fix it.\n"
                  "Here one of its sizes is infinite or not a number, or a wheel's spring or friction is negative.",
                  kLogError, GetInstanceID());
    return std::nullopt;
}

const ShapeGeometry* Collider::GetGeometry() const {
    return m_Shape ? &GetPhysicsScene().GetShape(m_Shape).geometry : nullptr;
}

void Collider::UpdateGeometry() {
    const ReportOwner owner(this);
    if (!m_Shape) return RecreateShape();
    if (const std::optional<ShapeGeometry> geometry = MakeValidGeometry())
        SetGeometry(*geometry);
    else
        ReleaseShape();
}

void Collider::SetGeometry(const ShapeGeometry& geometry) {
    if (geometry == *GetGeometry()) return;
    if (GetPhysicsScene().SetGeometry(m_Shape, geometry))
        RefreshAttachedMass();
    else
        ReleaseShape();
}

void Collider::RefreshAttachedMass() {
    if (Rigidbody* body = GetRigidbody()) body->UpdateMassDistribution();
}

// Where it stands

Rigidbody* Collider::FindAttachedRigidbody() const {
    for (const Transform* transform = GetComponent<Transform>(); transform; transform = transform->GetParent())
        if (Rigidbody* body = transform->GetComponent<Rigidbody>(); body && body->IsInScene()) return body;
    return nullptr;
}

ActorId Collider::CreateOwnActor(PhysicsScene& scene, const PhysicsPose& pose) { return scene.CreateStaticActor(pose); }

PhysicsPose Collider::GetWorldPose() const {
    const Transform& transform = *GetComponent<Transform>();
    const PhysicsPose local = GetLocalPose();
    return {transform.TransformPoint(local.position), transform.GetRotation() * local.rotation};
}

/// Goes up to the body and not through the world, so that it is as exact wherever the body is.
PhysicsPose Collider::GetPoseOn(const Rigidbody& body) const {
    PhysicsPose pose = GetLocalPose();
    const Transform* transform = GetComponent<Transform>();
    for (; transform->GetGameObject() != body.GetGameObject(); transform = transform->GetParent())
        pose = PhysicsPose{transform->GetLocalPosition(), transform->GetLocalRotation()} *
               PhysicsPose{Scale(pose.position, transform->GetLocalScale()), pose.rotation};
    return {body.ToActorSpace(pose.position), pose.rotation};
}

void Collider::UpdatePose() {
    if (!m_Shape) return;
    PhysicsScene& scene = GetPhysicsScene();
    Rigidbody* body = GetRigidbody();
    if (!body) return scene.SetPose(m_OwnActor, GetWorldPose());
    const PhysicsPose pose = GetPoseOn(*body);
    if (!Differ(pose, scene.GetShape(m_Shape).localPose)) return;
    scene.SetLocalPose(m_Shape, pose);
    body->UpdateMassDistribution();
}

void Collider::TransformChanged(int change) {
    if (!m_IsAwake || GetPhysicsManager().IsWritingPoses()) return;
    // Not only when the change says so: a transform that got a new father first tells of its new local pose.
    if (m_Shape && FindAttachedRigidbody() != GetRigidbody()) return RecreateShape();
    UpdatePose();
    // What turns under an uneven scale is stretched along other axes.
    const Transform* father = GetComponent<Transform>()->GetParent();
    const bool isStretched = change & kRotationChanged && father && father->GetWorldScaleType() & ScaleTypeNonUniform;
    if (change & kScaleChanged || isStretched) UpdateGeometry();
}

void Collider::BodyAppeared() {
    if (m_Shape && FindAttachedRigidbody() != GetRigidbody()) RecreateShape();
}

// Settings

void Collider::SetEnabled(bool enabled) {
    if (std::exchange(m_Enabled, enabled) != enabled) RecreateShape();
}

void Collider::SetIsTrigger(bool isTrigger) {
    m_IsTrigger = isTrigger;
    if (!m_Shape) return;
    const bool wasTrigger = GetPhysicsScene().GetShape(m_Shape).isTrigger;
    GetPhysicsScene().SetTrigger(m_Shape, isTrigger, IsHitByRays());
    if (isTrigger != wasTrigger) RefreshAttachedMass();
}

bool Collider::IsHitByRays() const { return !m_IsTrigger || GetPhysicsManager().GetRaycastsHitTriggers(); }

void Collider::SetMaterial(PhysicMaterial* material) {
    m_Material = material;
    GetPhysicsScene().SetMaterial(m_Shape, GetSceneMaterial());
}

MaterialId Collider::GetSceneMaterial() const {
    PhysicMaterial* material = m_Material;
    return material ? material->GetSceneMaterial() : MaterialId();
}

void Collider::LayerChanged() {
    if (m_Shape) GetPhysicsScene().SetLayer(m_Shape, GetGameObject()->GetLayer());
}

void Collider::SupportedMessagesDidChange(int) {
    if (m_OwnActor) GetPhysicsScene().SetContactReporting(m_OwnActor, GetWantedContactReports(*GetGameObject()));
}

template <class TransferFunction> void Collider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Material, "m_Material");
    transfer.Transfer(m_IsTrigger, "m_IsTrigger");
    transfer.Transfer(m_Enabled, "m_Enabled");
}

IMPLEMENT_CLASS(Collider)

} // namespace Nuvak
