// The recorders of what is heard. Each plays through the AudioSource beside it, which keeps its own volume.
#pragma once

#include "Game/Replay/ReplayRecorder.h"
#include "Runtime/Audio/AudioSource.h"

/// Samples a sound that lasts.
template <class Frame> class ReplaySoundSampler : public ReplaySampler<AudioSource, Frame> {
public:
    void Replay(float time) override {
        if (this->AreSoundsReplayed()) ReplaySampler<AudioSource, Frame>::Replay(time);
    }
    void Hold() override { this->m_Subject->Pause(); }
};

struct ReplaySoundEvent {
    float Time = 0;
    bool Playing = false, Loops = false;
    PPtr<AudioClip> Clip;
    float AudioTime = 0; ///< seconds into the clip
    float Pitch = 1;
    bool operator==(const ReplaySoundEvent&) const = default;
};

/// For a source that goes from clip to clip, such as an engine.
class ReplayAudioSource : public ReplaySoundSampler<ReplaySoundEvent> {
public:
    /// A loop that still plays is to begin where it was then.
    void Rewind() override;

private:
    ReplaySoundEvent Sample() override;
    void Show(const ReplaySoundEvent& sound) override;
};

struct ReplayAudioEvent {
    float Time = 0;
    bool Playing = false;
    float Pitch = 1;
    bool operator==(const ReplayAudioEvent&) const = default;
};

/// For a source that plays one clip at a changing pitch, such as a rolling ball.
class ReplayAudioController : public ReplaySoundSampler<ReplayAudioEvent> {
    ReplayAudioEvent Sample() override {
        return {.Playing = m_Subject->GetIsPlaying(), .Pitch = m_Subject->GetPitch()};
    }
    void Show(const ReplayAudioEvent& sound) override;
};

struct ReplayOneShotEvent {
    float Time = 0;
    PPtr<AudioClip> Clip;
    float Pitch = 1, Volume = 1;
};

/// Knocks, cries and bangs. A source gets one with the first of them that is recorded.
class ReplayOneShotSound : public ReplayEventRecorder<ReplayOneShotEvent> {
public:
    /// AudioSource::PlayOneShot for all that a replay is to have too. In any scene.
    static void Play(AudioSource& source, AudioClip* clip, float volume = 1);

private:
    void Show(const ReplayOneShotEvent& shot) override;
};

/// Plays it so through the source beside a script, at a pitch, and at a share of the player's volume.
void PlaySound(const Script& script, AudioClip* clip, float pitch = 1, float volume = 1);
