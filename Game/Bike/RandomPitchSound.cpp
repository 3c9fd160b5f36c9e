#include "Game/Bike/RandomPitchSound.h"

#include "Game/GameState.h"
#include "Game/Replay/ReplaySounds.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kPauseBetweenVoices = 6;
constexpr float kPauseBeforeLoudHit = 1.5f, kQuietestHit = 0.2f;

void RandomPitchSound::Start() { NextTimeB = Time::GetTime(); }

void RandomPitchSound::PlayHit() {
    constexpr PitchRange kHitPitch = {0.8f, 1};
    constexpr PitchRange kVoicePitches[GameState::kBikeCount] = {{0.7f, 0.9f}, {0.9f, 1.1f}};
    if (m_HitCount >= MaxHits) return;
    ++m_HitCount;
    // Whoever tumbles hits the ground with all his limbs at once.
    const float pause = Time::GetTime() - std::exchange(m_LastHitTime, Time::GetTime());
    Play(HitClip, kHitPitch, Mathf::Clamp(pause / kPauseBeforeLoudHit, kQuietestHit, 1));

    if (Time::GetTime() <= NextTimeB + kPauseBetweenVoices) return;
    NextTimeB = Time::GetTime();
    Play(VoiceClips[Random::Range(0, VoiceClips.GetLength())], kVoicePitches[GameState::SelectedBike]);
}

void RandomPitchSound::PlayOnce() {
    constexpr PitchRange kCryPitches[GameState::kBikeCount] = {{0.8f, 0.9f}, {1, 1.1f}};
    if (!std::exchange(m_HasCriedOut, true)) Play(OnceClip, kCryPitches[GameState::SelectedBike]);
}

void RandomPitchSound::Play(AudioClip* clip, PitchRange pitch, float volume) const {
    PlaySound(*this, clip, Random::Range(pitch.min, pitch.max), volume);
}

IMPLEMENT_SCRIPT(RandomPitchSound, CalledByName<&RandomPitchSound::PlayOnce>)
