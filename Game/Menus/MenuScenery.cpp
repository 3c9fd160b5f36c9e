#include "Game/Menus/MenuScenery.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelBuilder.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kHalfLength = 2200, kStep = 40;
constexpr float kShortestSilence = 50, kLongestSilence = 150; ///< game seconds

float GetHillHeight(float x) { return -90 * Mathf::Sin(x / 330) + 25 * Mathf::Cos(x / 170); }

} // namespace

void MenuScenery::Start() {
    GameState::ResetLevel();
    GameState::GroundPoints.clear();
    for (float x = -kHalfLength; x <= kHalfLength; x += kStep) GameState::GroundPoints.Push({x, GetHillHeight(x), 0});
    StartMarker->SetPosition(GameState::GroundPoints.front());
    EndMarker->SetPosition(GameState::GroundPoints.back());
    m_Home = GetTransform().GetPosition();
    StartCoroutine(CallNowAndThen());
}

void MenuScenery::Update() {
    if (std::exchange(m_ShownLandscape, GameState::ChosenLandscape) != GameState::ChosenLandscape)
        LevelBuilder::Get()->BuildLevel(m_ShownLandscape);
    const float phase = DegreesToRadians(360) * Time::GetTime() / DriftTime;
    GetTransform().SetPosition(m_Home + Vector3::kRight * DriftWidth * Mathf::Sin(phase));
}

Coroutine MenuScenery::CallNowAndThen() {
    while (true) {
        co_yield WaitForSeconds(Random::Range(kShortestSilence, kLongestSilence));
        const Ref<AudioSource> source = GetComponent<AudioSource>();
        source->SetVolume(GameState::SoundVolume);
        source->Play();
    }
}

IMPLEMENT_SCRIPT(MenuScenery)
