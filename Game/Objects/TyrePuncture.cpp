#include "Game/Objects/TyrePuncture.h"

#include "Game/Bike/BikeController.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Replay/ReplayEffects.h"
#include "Game/Replay/ReplaySounds.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kFlatFrontRadius = 0.82f, kFlatFrontDrag = 500;
constexpr float kFlatRearRadius = 0.7f, kFlatRearDrag = 10;

void TyrePuncture::OnCollisionEnter(Collision& collision) {
    if (GameState::Crashed || GameState::IsReplayShown()) return;
    GameObject& wheel = collision.GetGameObject();
    if (wheel.GetName() == GameTexts::kFrontWheel.text && !std::exchange(BikeController::SphereTyreFlat, true)) {
        GetComponent<SphereCollider>(wheel)->SetRadius(kFlatFrontRadius);
        LetAirOut(*collision.GetRigidbody(), kFlatFrontDrag);
    }
    if (wheel.GetName() == GameTexts::kRearWheel.text && !std::exchange(BikeController::CapsuleTyreFlat, true)) {
        GetComponent<CapsuleCollider>(wheel)->SetRadius(kFlatRearRadius);
        LetAirOut(*collision.GetRigidbody(), kFlatRearDrag);
    }
}

void TyrePuncture::LetAirOut(Rigidbody& wheel, float angularDrag) const {
    wheel.SetAngularDrag(angularDrag);
    PlaySound(*this, PunctureClip);
    if (PuffPrefab) ReplaySpawner::Spawn(PuffPrefab, wheel.GetPosition());
}

IMPLEMENT_SCRIPT(TyrePuncture)
