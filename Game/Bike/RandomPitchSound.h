#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace Nuvak {
class AudioClip;
}

/// What is heard of the rider: thuds when he falls, and now and then his voice, which is deeper on the first bike.
class RandomPitchSound : public Script {
public:
    static inline float NextTimeB = 0; ///< when any rider last spoke
    SCRIPT_STATICS(NextTimeB)

    ScriptArray<Ref<AudioClip>> VoiceClips;
    Ref<AudioClip> HitClip, OnceClip;
    int MaxHits = 10;
    SCRIPT_FIELDS(VoiceClips, HitClip, OnceClip, MaxHits)

    void Start();
    void PlayHit();
    /// He cries out, once in his life. Called by name.
    void PlayOnce();

private:
    struct PitchRange {
        float min, max;
    };

    void Play(AudioClip* clip, PitchRange pitch, float volume = 1) const;

    int m_HitCount = 0;
    float m_LastHitTime = -kInfinity;
    bool m_HasCriedOut = false;
};
