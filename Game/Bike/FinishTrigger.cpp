#include "Game/Bike/FinishTrigger.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Replay/ReplayEffects.h"
#include "Game/Replay/ReplaySounds.h"
#include "Game/Support/RideScene.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kReach = 20;      ///< from the bike's middle to its front wheel
constexpr float kRollOutTime = 5; ///< the bike, and the view with it, comes to rest about where this would take it

void FinishTrigger::Update() {
    if (!GameState::IsRideLive() || GameState::Crashed || GameState::Finished) return;
    if (!m_Bike) m_Bike = Find(GameTexts::kBike);
    if (GetTransform(m_Bike).GetPosition().x + kReach <= GetTransform().GetPosition().x) return;

    GameState::Finished = true;
    if (!IsRideSceneLoaded()) return; // nothing is won in the editor
    PlaySound(*this, FinishClip);
    const float rollOut = GetComponent<Rigidbody>(m_Bike)->GetVelocity().x * kRollOutTime;
    if (Fireworks) ReplaySpawner::Spawn(Fireworks, GetTransform().GetPosition() + Vector3::kRight * rollOut);
}

IMPLEMENT_SCRIPT(FinishTrigger)
