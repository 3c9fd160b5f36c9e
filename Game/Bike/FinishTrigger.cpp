#include "Game/Bike/FinishTrigger.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kReach = 20; ///< from the bike's middle to its front wheel

void FinishTrigger::Start() { m_IsInPlayScene = Application::GetLoadedLevelName() == GameTexts::kRideScene.text; }

void FinishTrigger::Update() {
    if (!m_IsInPlayScene || !GameState::IsRideLive() || GameState::Crashed || GameState::Finished) return;
    if (!m_Bike) m_Bike = Find(GameTexts::kBike);
    if (GetTransform(m_Bike).GetPosition().x + kReach <= GetTransform().GetPosition().x) return;

    GameState::Finished = true;
    const Ref<AudioSource> audio = GetComponent<AudioSource>();
    audio->SetVolume(GameState::SoundVolume);
    audio->PlayOneShot(FinishClip);
}

IMPLEMENT_SCRIPT(FinishTrigger)
