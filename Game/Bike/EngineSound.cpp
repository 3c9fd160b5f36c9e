#include "Game/Bike/EngineSound.h"

#include "Game/GameState.h"
#include "Runtime/Audio/AudioSource.h"

namespace {

// Shares of a clip's length.
constexpr float kRisePerSpeed = 0.08f;
constexpr float kFallAtRest = 0.75f, kFallPerSpeed = 0.1f;
constexpr float kAsGoodAsOver = 0.9f;

constexpr float kPitchPerSpeed = 0.055f;
constexpr float kPitchRate = 0.8f; ///< the share of the way to a new pitch that it goes in a second

bool IsNearItsEnd(const AudioSource& source) {
    return !source.GetIsPlaying() || source.GetTime() >= kAsGoodAsOver * source.GetClip()->GetLength();
}

} // namespace

void EngineSound::Step(AudioSource& source, const Clips& clips, bool isAccelerating, float wheelSpeed) {
    m_Pitch = Mathf::Lerp(m_Pitch, kPitchAtRest + kPitchPerSpeed * wheelSpeed, kPitchRate * Time::GetDeltaTime());
    source.SetPitch(m_Pitch);

    const bool isPulling = m_State == kRising || m_State == kHeld;
    if (isAccelerating && !isPulling) {
        Enter(kRising, source, clips.rising, wheelSpeed * kRisePerSpeed);
    } else if (!isAccelerating && isPulling) {
        Enter(kFalling, source, clips.falling, Mathf::Max(kFallAtRest - wheelSpeed * kFallPerSpeed, 0));
    } else if (m_State == kRising && IsNearItsEnd(source)) {
        Enter(kHeld, source, clips.held, 0);
    } else if (m_State == kFalling && IsNearItsEnd(source)) {
        source.Stop();
        m_State = kSilent;
    }
}

void EngineSound::Enter(State state, AudioSource& source, const Ref<AudioClip>& clip, float shareSkipped) {
    m_State = state;
    source.SetClip(clip);
    source.SetLoop(state == kHeld);
    source.SetVolume(GameState::SoundVolume);
    source.Play();
    if (clip) source.SetTime(shareSkipped * clip->GetLength());
}
