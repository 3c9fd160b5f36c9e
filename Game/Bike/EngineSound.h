#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace Nuvak {
class AudioClip;
class AudioSource;
} // namespace Nuvak

/// An engine's voice in three clips: it rises, is held, and falls. The faster the wheel spins, the higher up the rising
/// and the falling clip are entered, and the higher all three sound: a slope is heard, and a wheel that races in the
/// air.
class EngineSound {
public:
    struct Clips {
        AudioClip *rising, *held, *falling;
    };

    /// `wheelSpeed` is in radians a second.
    void Step(AudioSource& source, const Clips& clips, bool isAccelerating, float wheelSpeed);

private:
    enum State { kSilent, kRising, kHeld, kFalling };

    void Enter(State state, AudioSource& source, const Ref<AudioClip>& clip, float shareSkipped);

    static constexpr float kPitchAtRest = 0.65f;

    State m_State = kSilent;
    float m_Pitch = kPitchAtRest;
};
