#include "Game/Objects/NamedPartHandler.h"

#include "Game/GameState.h"
#include "Game/Layers.h"
#include "Game/Levels/LevelBuilder.h"
#include "Game/Objects/ThingSounds.h"
#include "Game/Support/HasPassed.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kGrindingSpin = 0.5f; ///< of the most that the body can
constexpr float kGrindingTime = 24;
constexpr float kThrowSpeed = 80;

void NamedPartHandler::Start() {
    if (!HitClip) HitClip = LevelBuilder::Get()->GetCurrentAudioItem();
}

/// What it ground in an earlier ride doesn't count.
void NamedPartHandler::Update() {
    if (!GameState::AreThingsLive()) m_ContactStart.reset();
}

void NamedPartHandler::OnCollisionEnter(Collision& collision) {
    if (!GameState::IsReplayShown()) PlayHitSound(*this, HitClip, collision);
}

void NamedPartHandler::OnCollisionStay(Collision& collision) {
    if (!Pusher || !IsGrinding(collision)) return;
    if (!m_ContactStart) m_ContactStart = Time::GetTime();
    if (!HasPassed(kGrindingTime, *m_ContactStart)) return;
    m_ContactStart.reset();

    const Vector3 away = NormalizeSafe(collision.GetTransform().GetPosition() - GetTransform().GetPosition());
    const Ref<Rigidbody> other = collision.GetRigidbody(), thrown = other ? other : GetComponent<Rigidbody>();
    thrown->AddForce((other ? away : -away) * (kThrowSpeed * thrown->GetMass()), ForceMode::Impulse);
}

bool NamedPartHandler::IsGrinding(const Collision& collision) const {
    const int layer = collision.GetGameObject().GetLayer();
    const Ref<Rigidbody> body = GetComponent<Rigidbody>();
    return (layer == Layers::kThings || layer == Layers::kRider) &&
           body->GetAngularVelocity().Length() > kGrindingSpin * body->GetMaxAngularVelocity();
}

IMPLEMENT_SCRIPT(NamedPartHandler)
