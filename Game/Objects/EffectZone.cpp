#include "Game/Objects/EffectZone.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Objects/ThingSounds.h"
#include "Runtime/Particles/ParticleEmitter.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kSecondsUntilJump = 2;

void EffectZone::Update() {
    if (std::exchange(m_Playing, GameState::Running) == GameState::Running) return;
    const float scale = GetTransform().GetLossyScale().x, growth = scale / std::exchange(m_FittedScale, scale);
    for (const Ref<ParticleEmitter>& emitter : Emitters) {
        emitter->Magnify(growth);
        emitter->SetEmit(m_Playing);
    }
    KeepLoopPlaying(*this, m_Playing);
}

void EffectZone::OnTriggerEnter(Collider& other) {
    if (other.GetName() == GameTexts::kPelvis.text && !GameState::IsReplayShown())
        StartCoroutine(SendMessagesRoutine(GetGameObject(other)));
}

Coroutine EffectZone::SendMessagesRoutine(Ref<GameObject> pelvis) {
    SendMessage(GetTransform(pelvis).GetParent()->Find(GameTexts::kRiderVoicePath), GameTexts::kCryOutMessage);
    co_yield WaitForSeconds(kSecondsUntilJump);
    if (pelvis) SendMessage(pelvis, GameTexts::kJumpOffMessage);
}

IMPLEMENT_SCRIPT(EffectZone)
