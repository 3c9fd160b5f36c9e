#include "Game/Objects/ResettableBody.h"

#include "Game/GameState.h"
#include "Game/Support/GroundLift.h"
#include "Runtime/Scripting/ImplementScript.h"

void ResettableBody::Start() {
    m_StartLocalPosition = GetTransform().GetLocalPosition();
    m_StartLocalRotation = GetTransform().GetLocalRotation();
    GetComponent<Rigidbody>()->SetIsKinematic(true);
}

void ResettableBody::Update() {
    const bool isHeld = !GameState::AreThingsLive();
    if (GameState::IsReplayShown() || std::exchange(m_IsHeld, isHeld) == isHeld) return;
    const Ref<Rigidbody> body = GetComponent<Rigidbody>();
    body->SetIsKinematic(isHeld);
    GetTransform().SetLocalTRS(m_StartLocalPosition, m_StartLocalRotation, GetTransform().GetLocalScale());
    if (isHeld) return;
    if (!GetComponent<Joint>()) LiftOutOfGround(GetTransform()); // the others stay with their mechanism
    body->AddForce(-Vector3::kUp, ForceMode::Impulse);
}

IMPLEMENT_SCRIPT(ResettableBody, RequiresComponent<Rigidbody>)
