#include "Game/Bike/CollisionClassifier.h"

#include "Game/Bike/RandomPitchSound.h"
#include "Game/Bike/RiderRagdoll.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kSilencingTilt = 70; ///< degrees

/// Either way, about the axis of his neck.
static float FindTilt(const Transform& head) {
    return Mathf::Abs(std::remainder(head.GetLocalEulerAngles().z, 360.0f));
}

bool CollisionClassifier::IsHarmless(const Collision& collision) {
    const Transform* holder = collision.GetTransform().GetParent();
    return collision.GetGameObject().GetLayer() == Layers::kThings && holder &&
           GameTexts::HasMark(holder->GetName(), GameTexts::kHarmlessMark);
}

void CollisionClassifier::Start() {
    m_IsTiltPart = GameTexts::HasMark(GetName(), GameTexts::kHead);
    m_Ragdoll = GetComponent<RiderRagdoll>(RiderRoot);
    m_HitSound = GetComponent<RandomPitchSound>(GetTransform(RiderRoot).Find(GameTexts::kRiderVoicePath));
}

void CollisionClassifier::Update() {
    if (m_Ragdoll->CrashRequested && m_IsTiltPart && FindTilt(GetTransform()) > kSilencingTilt)
        m_Ragdoll->SilentCrash = true;
    if (GameState::Crashed && GetGameObject().GetLayer() != Layers::kDefault)
        GetGameObject().SetLayer(Layers::kDefault);
}

void CollisionClassifier::OnCollisionEnter(Collision& collision) {
    const int layer = collision.GetGameObject().GetLayer();
    if (layer == GetGameObject().GetLayer() || IsHarmless(collision)) return;
    if (layer == Layers::kGround || layer == Layers::kHazards || IsTooHard(collision)) ThrowOff();
    if (m_Ragdoll->CrashRequested) m_HitSound->PlayHit();
}

bool CollisionClassifier::IsTooHard(const Collision& collision) const {
    const Ref<Rigidbody> other = collision.GetRigidbody();
    const float mass = Mathf::Max(GetComponent<Rigidbody>()->GetMass(), other ? other->GetMass() : 0);
    return mass * collision.GetRelativeVelocity().Length() > ImpactThreshold;
}

void CollisionClassifier::ThrowOff() {
    if (!std::exchange(m_Ragdoll->CrashRequested, true)) m_Ragdoll->SilentCrash = true;
}

void CollisionClassifier::Eject() {
    if (!m_Ragdoll->CrashRequested) m_Ragdoll->BailOut = true;
    ThrowOff();
}

IMPLEMENT_SCRIPT(CollisionClassifier, CalledByName<&CollisionClassifier::Eject>)
