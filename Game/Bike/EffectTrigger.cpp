#include "Game/Bike/EffectTrigger.h"

#include "Game/GameState.h"
#include "Game/Replay/ReplayEffects.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Particles/ParticleEmitter.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kMinPitch = 0.75f, kMaxPitch = 1.5f;

Coroutine EffectTrigger::Start() {
    if (!GameState::IsReplayShown()) co_yield WaitForSeconds(Delay); // a replay makes it when it is due
    ReplaySpawner::RecordSpawn(SpawnKind, GetTransform().GetPosition());
    GetComponent<ParticleEmitter>()->SetEmit(true);
    if (const Ref<AudioSource> audio = GetComponent<AudioSource>()) {
        audio->SetPitch(Random::Range(kMinPitch, kMaxPitch));
        audio->SetVolume(GameState::SoundVolume);
        audio->Play();
    }
}

IMPLEMENT_SCRIPT(EffectTrigger)
