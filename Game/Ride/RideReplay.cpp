#include "Game/Ride/RideReplay.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Levels/DropShadow.h"
#include "Game/Objects/Things.h"
#include "Game/Replay/ReplayEffects.h"
#include "Game/Replay/ReplaySounds.h"
#include "Game/Replay/ReplayTransform.h"
#include "Game/Ride/LevelSession.h"
#include "Game/Support/Activation.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

/// Puts a recorder beside every `Subject` in and below an object.
template <class Subject, class... Recorders> void Equip(GameObject& root) {
    for (const Ref<Subject>& subject : Script::GetComponentsInChildren<Subject>(root))
        (Script::AddComponent<Recorders>(subject), ...);
}

/// All its parts: scripts move those that have no body.
void EquipBike(GameObject& bike) {
    Equip<Transform, ReplayTransform>(bike);
    Equip<Renderer, ReplayRenderer>(bike);
    Equip<ParticleEmitter, ReplayEmitter>(bike);
    Equip<AudioSource, ReplayAudioSource>(bike);
}

void EquipThing(GameObject& thing) {
    Equip<Rigidbody, ReplayTransform>(thing);
    Equip<ExplosionController, ReplayExplosion, ReplayRenderer>(thing);
    for (const Ref<AudioSource>& source : Script::GetComponentsInChildren<AudioSource>(thing))
        if (source->GetLoop()) Script::AddComponent<ReplayAudioController>(source);
}

void EquipScene() {
    const Ref<GameObject> camera = Script::FindGameObjectWithTag(GameTexts::kMainCameraTag);
    Script::AddComponent<ReplayTransform>(camera);
    Script::AddComponent<ReplayAudioSource>(camera); // the wind
    for (const Ref<EditableObject>& thing : Things::FindAll()) EquipThing(thing->GetGameObject());
}

/// Whether it would move or sound a part of the bike by itself.
bool DrivesBike(Behaviour& behaviour) {
    const MonoBehaviour* component = DynamicCast<MonoBehaviour>(&behaviour);
    if (!component) return DynamicCast<Animation>(&behaviour);
    return !dynamic_cast<DropShadow*>(component->GetScript());
}

} // namespace

Ref<RideReplay> RideReplay::Get() { return GetComponent<RideReplay>(ReplayManager::Instance); }

void RideReplay::Awake() { m_Manager = GetComponent<ReplayManager>(); }

/// Late, so that the key which ends a replay means nothing to the scripts that wake up.
void RideReplay::LateUpdate() {
    if (GameState::IsReplayShown()) return FollowReplay();
    FollowRide();
    if (!GameState::Finished) m_IsAskedFor = false;
    if (m_IsAskedFor) Open();
}

// Recording

void RideReplay::FollowRide() {
    // By now bridges have built their links, and the rider doesn't wait for it yet.
    if (GameState::Running && !std::exchange(m_IsSceneEquipped, true)) EquipScene();
    const bool wasLive = !std::exchange(m_Manager->IsRecording, !GameState::IsRideLive());
    if (!GameState::IsRideLive()) return;
    if (!wasLive) BeginRecording();
    if (GameState::Finished)
        m_RollOutLeft -= Time::GetDeltaTime() / Time::GetTimeScale();
    else
        m_ReachesFlag = ReplayManager::IsTakingRecords();
    if (GameState::Crashed || m_RollOutLeft < 0) m_Manager->ReplayActive = false;
}

void RideReplay::BeginRecording() {
    m_Bike = Find(GameTexts::kBike);
    m_Rider = Find(GameTexts::kFallenRider);
    if (m_Bike) EquipBike(*m_Bike);
    m_RollOutLeft = RollOutTime;
    m_Manager->RecordStartTime = Time::GetTime();
    m_Manager->ReplayActive = true;
}

// Playback

void RideReplay::Open() {
    m_Wreck = Find(GameTexts::kWreck);
    if (GameState::Crashed && !m_Wreck) return; // it comes in the next frame
    GameState::ReplayShown = true;
    m_Manager->ReplayActive = false;
    m_Manager->ReplayRewind = m_Manager->IsReplaying = true;

    ShowBikeForWreck(true);
    SuspendBike();
}

float RideReplay::GetShownSeconds() const {
    return m_Manager->ReplayPlaying ? m_Manager->GetReplayTime() / Time::GetTimeScale() : 0;
}

void RideReplay::FollowReplay() {
    if (std::exchange(m_Manager->ReplayRewind, false))
        m_Manager->ReplayPlaying = true;
    else if (m_Manager->ReplayEnded || !m_IsAskedFor || (Input::GetAnyKeyDown() && Input::GetTouchCount() == 0))
        Close();
}

void RideReplay::Close() {
    m_Manager->ReturnToLive();
    for (const Ref<Behaviour>& behaviour : std::exchange(m_Suspended, {})) behaviour->SetEnabled(true);
    ShowBikeForWreck(false);
    GameState::ReplayShown = m_IsAskedFor = false;
    if (Input::GetKeyDown(GameTexts::kRespawnKey)) LevelSession::Get()->Respawn();
}

/// Camera and things wait by themselves: switching their scripts would change the order in which the next ride runs
/// them.
void RideReplay::SuspendBike() {
    for (const Ref<GameObject>& root : {m_Bike, m_Rider}) // he is on his own after a fall
        for (const Ref<Behaviour>& behaviour : GetComponentsInChildren<Behaviour>(root)) {
            if (!behaviour->GetEnabled() || !DrivesBike(*behaviour)) continue;
            behaviour->SetEnabled(false);
            m_Suspended.Push(behaviour);
        }
}

/// After a fall behind the flag, the bike is only put away.
void RideReplay::ShowBikeForWreck(bool showsBike) const {
    if (!m_Wreck) return;
    SetAllActive(*m_Wreck, !showsBike);
    SetAllActive(*m_Bike, showsBike);
}

IMPLEMENT_SCRIPT(RideReplay)
