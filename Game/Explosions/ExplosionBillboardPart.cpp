#include "Game/Explosions/ExplosionBillboardPart.h"

#include "Game/Explosions/ExplosionController.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Scripting/ImplementScript.h"

void ExplosionBillboardPart::Explode() {
    if (!SystemInfo::GetSupportsImageEffects() || !IsOn || !HasEnoughDetail() || MustWait()) return;
    RemovePlane();
    m_PlaneMaterial = Instantiate(SourceMaterial ? SourceMaterial : GetController().MaterialH);
    // Not the primitive, whose collider would sweep the bike off the track.
    m_Plane = GetTransform(CreateChild("Haze"));
    AddComponent<MeshFilter>(m_Plane)->SetMesh(GetBuiltinResource<Mesh>("New-Plane.fbx"));
    AddComponent<MeshRenderer>(m_Plane)->SetMaterial(m_PlaneMaterial);
    m_Elapsed = 0;
    AnimatePlane();
}

void ExplosionBillboardPart::Update() {
    ExplosionPart::Update();
    if (!m_Plane) return;
    m_Elapsed += Time::GetDeltaTime();
    if (m_Elapsed < Duration)
        AnimatePlane();
    else
        RemovePlane();
}

void ExplosionBillboardPart::AnimatePlane() {
    constexpr float kEndScale = 10; // times the size
    const float progress = Duration > 0 ? m_Elapsed / Duration : 1;
    Place(*m_Plane, LocalOffset + Vector3::kForward * ForwardOffset);
    if (const Ref<Camera> camera = Camera::GetMain())
        m_Plane->SetRotation(
            FromToRotationQuaternionSafe(Vector3::kUp, GetTransform(camera).GetPosition() - m_Plane->GetPosition()));
    m_Plane->SetLocalScale(Vector3::kOne * (progress * Size * kEndScale / GetTransform().GetLossyScale().x));
    m_PlaneMaterial->SetFloat("_Strength", (1 - progress) * Strength);
}

void ExplosionBillboardPart::RemovePlane() {
    if (m_Plane) Destroy(GetGameObject(std::exchange(m_Plane, nullptr)));
    Destroy(std::exchange(m_PlaneMaterial, nullptr));
}

void ExplosionBillboardPart::OnDestroy() { RemovePlane(); }

void ExplosionBillboardPart::RestoreDefaults() { Duration = DefaultDuration; }

IMPLEMENT_SCRIPT(ExplosionBillboardPart)
