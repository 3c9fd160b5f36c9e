#include "Game/Bike/ImpactSoundPlayer.h"

#include "Game/GameState.h"
#include "Game/Replay/ReplaySounds.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kFirstRattleMin = 0.5f, kFirstRattleMax = 2, kRattlePauseMin = 2, kRattlePauseMax = 4;
constexpr float kRattlesBelowSpeed = 20, kQuietestRattle = 0.25f;
constexpr float kHeardWithin = 900, kStartShareBeforeIdle = 0.5f;
constexpr float kBangsAboveSpeed = 15, kHardestBangSpeed = 60, kQuietestBang = 0.3f;
constexpr float kSoftestPitch = 1.25f, kHardestPitch = 0.85f; ///< where no engine idles on the same source

void ImpactSoundPlayer::Start() {
    m_Source = GetComponent<AudioSource>();
    m_Source->SetVolume(GameState::SoundVolume);
    m_Source->SetVelocityUpdateMode(AudioVelocityUpdateMode::Dynamic);
    Transform* father = GetTransform().GetParent();
    m_Body = GetComponent<Rigidbody>(father ? father : &GetTransform());
    m_RattleTime = Time::GetTime() + Random::Range(kFirstRattleMin, kFirstRattleMax);
    if (PlayAtStart) Idle();
}

void ImpactSoundPlayer::Update() {
    if (m_Engine == kIdling) return Rattle();
    if (!GameState::Running) return;
    if (m_Engine == kOff) {
        if (GameState::IsRideLive() || IsCameraNear()) StartEngine();
        return;
    }
    if (Time::GetTime() > m_IdleTime) Idle();
}

/// At the start of a level it comes from so far away that nobody would hear the starter.
bool ImpactSoundPlayer::IsCameraNear() const {
    const Ref<Camera> camera = Camera::GetMain();
    return camera && Distance(camera->GetPosition(), GetTransform().GetPosition()) < kHeardWithin;
}

void ImpactSoundPlayer::StartEngine() {
    m_Engine = kStarting;
    ReplayOneShotSound::Play(*m_Source, StartClip);
    if (StartClip) m_IdleTime = Time::GetTime() + StartClip->GetLength() * Time::GetTimeScale() * kStartShareBeforeIdle;
}

void ImpactSoundPlayer::Idle() {
    m_Engine = kIdling;
    m_Source->Play();
}

void ImpactSoundPlayer::Rattle() {
    if (Time::GetTime() <= m_RattleTime) return;
    m_RattleTime = Time::GetTime() + Random::Range(kRattlePauseMin, kRattlePauseMax);
    if (m_Body->GetVelocity().Length() < kRattlesBelowSpeed)
        ReplayOneShotSound::Play(*m_Source, RattleClip, Random::Range(kQuietestRattle, 1.0f) * GameState::SoundVolume);
}

void ImpactSoundPlayer::OnCollisionEnter(Collision& collision) {
    if (!PlayAtStart || collision.GetContactCount() == 0) return;
    const float speed = Dot(collision.GetRelativeVelocity(), collision.GetContact(0).normal);
    if (speed <= kBangsAboveSpeed) return;
    const float force = Mathf::Min((speed - kBangsAboveSpeed) / kHardestBangSpeed, 1.0f);
    if (!m_Source->GetClip()) m_Source->SetPitch(Mathf::Lerp(kSoftestPitch, kHardestPitch, force));
    PlaySoundA(Mathf::Lerp(kQuietestBang, 1, force));
}

void ImpactSoundPlayer::PlaySoundA(float volume) const {
    ReplayOneShotSound::Play(*GetComponent<AudioSource>(), CrashClip, volume);
}
void ImpactSoundPlayer::PlaySoundB() const { ReplayOneShotSound::Play(*GetComponent<AudioSource>(), SpinClip); }

IMPLEMENT_SCRIPT(ImpactSoundPlayer)
