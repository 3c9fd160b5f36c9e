// From where a sound is to how it is heard. Panning keeps the power: a mono sound in the middle has 0.707 in each
// speaker.
#pragma once

#include "Runtime/AudioKit/AudioTypes.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// In units for each second of game time, like the velocities.
inline constexpr float kSpeedOfSound = 340;

struct Ears {
    Vector3f position, velocity;
    Vector3f forward = Vector3f::kForward, up = Vector3f::kUp;
};

/// How loud a sound is to its sides and its back. The angles are in degrees, from edge to edge.
struct SoundCone {
    float insideAngle = 360;  ///< within which it has its whole volume
    float outsideAngle = 360; ///< beyond which it has only the share below
    float outsideVolume = 1;

    /// For a cone that opens along `forward`, a unit vector.
    float GetGain(const Vector3f& forward, const Vector3f& towardsEars) const;
};

/// For a sound that isn't in space, from -1 (left) to 1. A stereo sound loses the other side.
SpeakerGains GetPanGains(float pan, int channels);

/// A spread of 0 degrees is a point; at 180 a sound fills both sides, at 360 it comes from the opposite one.
SpeakerGains GetDirectionGains(const Ears& ears, const Vector3f& position, float spreadDegrees, int channels);

/// The factor of the pitch. `level` scales both speeds; neither counts for more than half that of sound.
float GetDopplerShift(const Ears& ears, const Vector3f& position, const Vector3f& velocity, float level);

} // namespace Nuvak
