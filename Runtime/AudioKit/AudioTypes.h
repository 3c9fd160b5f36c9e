// What all parts of the audio kit share. A frame is one sample for each channel; the mix has two, left and right.
#pragma once

#include "Runtime/Math/Scalar.h"

#include <stdexcept>

namespace Nuvak {

inline constexpr int kOutputRate = 44100;
/// The mixer works on at most so many frames at a time.
inline constexpr size_t kBlockFrames = 256;

/// Why the bytes of a sound can't be played.
struct SoundError : std::runtime_error {
    using runtime_error::runtime_error;
};

/// Like std::clamp, and `low` for what is not a number: settings come from files and scripts.
constexpr float ClampSetting(float value, float low, float high) { return value > low ? std::min(value, high) : low; }

/// How loud a sound's left and right channel are in each speaker. A mono sound has only the left one.
struct SpeakerGains {
    float leftToLeft = 0, leftToRight = 0, rightToLeft = 0, rightToRight = 0;

    constexpr float GetLoudest() const { return std::max({leftToLeft, leftToRight, rightToLeft, rightToRight}); }
    constexpr SpeakerGains Map(const SpeakerGains& other, const auto& combine) const {
        return {combine(leftToLeft, other.leftToLeft), combine(leftToRight, other.leftToRight),
                combine(rightToLeft, other.rightToLeft), combine(rightToRight, other.rightToRight)};
    }
    constexpr SpeakerGains operator*(float factor) const {
        return Map({}, [&](float gain, float) { return gain * factor; });
    }
};

/// A step of a value towards its target, after so many frames. Settings change by jumps, once a frame of the game, and
/// jumps crackle.
constexpr float Glide(float value, float target, size_t frames) {
    constexpr float kHalfWayFrames = 256, kArrived = 1e-4f;
    const float next = Lerp(value, target, static_cast<float>(frames) / (static_cast<float>(frames) + kHalfWayFrames));
    return next - target < kArrived && target - next < kArrived ? target : next;
}

} // namespace Nuvak
