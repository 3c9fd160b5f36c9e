#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class AudioClip;
class AudioSource;
} // namespace Nuvak

/// The noises of a bike beside those of its throttle. On a child of the bike, it starts the engine when the ride runs
/// and can be heard, lets it idle, and rattles now and then. On a wreck it idles from the start, and bangs when it hits
/// something; on a wheel, with no other clip, that is the thud of a landing.
class ImpactSoundPlayer : public Script {
public:
    Ref<AudioClip> RattleClip, CrashClip, SpinClip, StartClip; ///< the source's own clip is the one that idles
    bool PlayAtStart = false;                                  ///< it is on a wreck or a wheel
    SCRIPT_FIELDS(RattleClip, CrashClip, SpinClip, StartClip, PlayAtStart)

    void Start();
    void Update();
    void OnCollisionEnter(Collision& collision);

    /// The bang of a crash.
    void PlaySoundA(float volume = 1) const;
    /// A wheel that spins on.
    void PlaySoundB() const;

private:
    enum Engine { kOff, kStarting, kIdling };

    bool IsCameraNear() const;
    void StartEngine();
    void Idle();
    void Rattle();

    Ref<AudioSource> m_Source;
    Ref<Rigidbody> m_Body;
    Engine m_Engine = kOff;
    float m_IdleTime = 0, m_RattleTime = 0; ///< when each is due
};
