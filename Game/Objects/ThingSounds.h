// What is heard of things. Each script plays through the AudioSource beside it.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Audio/AudioClip.h"

/// As loud as the hit was hard; a soft one is silent.
void PlayHitSound(const Script& thing, AudioClip* clip, const Collision& collision);
/// Keeps the source's own clip playing at a pitch, or silent.
void KeepLoopPlaying(const Script& thing, bool isHeard, float pitch = 1);

/// On a child of a round body: the faster that turns, the higher it sounds.
class RollingSound : public Script {
public:
    void Start();
    void Update();

private:
    Ref<Rigidbody> m_Body;
};

/// Sounds when a wheel of the bike meets it.
class RandomPitchOneShot : public Script {
public:
    Ref<AudioClip> Clip;
    SCRIPT_FIELDS(Clip)

    void OnCollisionEnter(Collision& collision);
};
