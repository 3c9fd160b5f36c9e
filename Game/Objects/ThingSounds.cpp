#include "Game/Objects/ThingSounds.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Replay/ReplaySounds.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kSilentHitSpeed = 10, kVolumePerHitSpeed = 0.02f;
constexpr float kLowestPitch = 0.7f, kHighestHitPitch = 1.4f, kHighestWheelPitch = 0.85f;
constexpr float kAudibleRoll = 0.5f; ///< radians a second

} // namespace

void PlayHitSound(const Script& thing, AudioClip* clip, const Collision& collision) {
    if (collision.GetContactCount() == 0) return;
    const float speed = Dot(collision.GetRelativeVelocity(), NormalizeSafe(collision.GetContact(0).normal));
    if (speed <= kSilentHitSpeed) return;
    PlaySound(thing, clip, Random::Range(kLowestPitch, kHighestHitPitch),
              Mathf::Min((speed - kSilentHitSpeed) * kVolumePerHitSpeed, 1.0f));
}

void KeepLoopPlaying(const Script& thing, bool isHeard, float pitch) {
    if (GameState::IsReplayShown()) return;
    const Ref<AudioSource> source = thing.GetComponent<AudioSource>();
    if (!isHeard) {
        if (source->GetIsPlaying()) source->Stop();
        return;
    }
    source->SetVolume(GameState::SoundVolume);
    source->SetPitch(pitch);
    if (!source->GetIsPlaying()) source->Play();
}

void RollingSound::Start() { m_Body = GetComponent<Rigidbody>(GetTransform().GetParent()); }

void RollingSound::Update() {
    const float spin = m_Body->GetAngularVelocity().Length();
    KeepLoopPlaying(*this, spin >= kAudibleRoll, spin);
}

void RandomPitchOneShot::OnCollisionEnter(Collision& collision) {
    if (GameTexts::HasMark(collision.GetGameObject().GetName(), GameTexts::kWheelNameFragment))
        PlaySound(*this, Clip, Random::Range(kLowestPitch, kHighestWheelPitch));
}

IMPLEMENT_SCRIPT(RollingSound)
IMPLEMENT_SCRIPT(RandomPitchOneShot)
