#include "Game/Objects/Explosives.h"

#include "Game/Bike/RiderRagdoll.h"
#include "Game/Explosions/ExplosionController.h"
#include "Game/Explosions/ExplosionForcePart.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Objects/EditableObject.h"
#include "Game/Objects/ThingSounds.h"
#include "Game/Replay/ReplaySounds.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kDeadlyRadius = 200;
constexpr float kPowerUnderBike = 200, kPowerUnderOthers = 1500;

void Explosive::Update() {
    if (!GameState::AreThingsLive() && !GameState::IsReplayShown()) SetWhole(true);
}

bool Explosive::IsArmed() const { return m_IsWhole && GameState::AreThingsLive() && !GameState::IsReplayShown(); }

void Explosive::Explode() {
    ThrowRiderOff();
    SetWhole(false);
    GetComponent<ExplosionController>()->Explode();
    PlaySound(*this, ExplosionClip);
}

void Explosive::SetWhole(bool isWhole) {
    if (std::exchange(m_IsWhole, isWhole) == isWhole) return;
    GetComponent<Renderer>()->SetEnabled(isWhole);
    const int layer = isWhole ? Layers::kThings : Layers::kDebris;
    GetGameObject().SetLayer(layer);
    for (const Ref<Collider>& piece : GetComponentsInChildren<Collider>(*this)) GetGameObject(piece).SetLayer(layer);
}

void Explosive::ThrowRiderOff() const {
    for (const Ref<Collider>& collider : Physics::OverlapSphere(GetTransform().GetPosition(), kDeadlyRadius))
        if (collider->GetName() == GameTexts::kPelvis.text)
            GetComponent<RiderRagdoll>(GetTransform(collider).GetParent())->CrashRequested = true;
}

void ExplosiveObject::Update() {
    Explosive::Update();
    if (!GameState::AreThingsLive()) m_FrontTouches = m_RearTouches = false;
}

void ExplosiveObject::OnCollisionEnter(Collision& collision) {
    if (!IsArmed()) return;
    NoteTouch(collision, true);
    if (m_FrontTouches && m_RearTouches)
        Explode();
    else
        PlayHitSound(*this, HitClip, collision);
}

void ExplosiveObject::NoteTouch(const Collision& collision, bool touches) {
    const std::string_view name = collision.GetGameObject().GetName();
    if (name == GameTexts::kFrontWheel.text) m_FrontTouches = touches;
    if (name == GameTexts::kRearWheel.text) m_RearTouches = touches;
}

void ProximityExploder::Update() {
    Explosive::Update();
    const bool isFixed = !GetComponent<EditableObject>(GetTransform().GetParent())->Dynamic;
    if (const Ref<Collider> collider = GetComponent<Collider>(); collider->GetIsTrigger() != isFixed)
        collider->SetIsTrigger(isFixed);
}

void ProximityExploder::Touch(const GameObject& other) {
    if (!IsArmed() || other.GetLayer() == Layers::kGround) return;
    GetComponent<ExplosionForcePart>()->Power = other.GetLayer() == Layers::kBike ? kPowerUnderBike : kPowerUnderOthers;
    Explode();
}

IMPLEMENT_SCRIPT(ExplosiveObject)
IMPLEMENT_SCRIPT(ProximityExploder)
