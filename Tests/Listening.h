// Tones to play, and ways to measure what comes out.
#pragma once

#include "Runtime/AudioKit/AudioTypes.h"

#include <span>
#include <string>
#include <vector>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

inline constexpr float kToneLevel = 0.5f;

std::vector<float> MakeSine(float frequency, float seconds, int sampleRate = kOutputRate);

/// A kind of sound file, as libsndfile writes it.
struct FileKind {
    const char* name;
    int format, sampleRate, channels;
};
std::string MakeToneFile(const FileKind& kind, float seconds, float frequency = 441);
/// The same in 32,000 Hz behind a tag, which may hold pictures. Nothing in it says how long it is, and its first frame
/// is larger than the others, which misleads those who guess.
std::string MakeMPEGFile(float seconds, size_t tagSize, float frequency = 441);

enum Side { kLeft, kRight };
/// Of a mix, from a time on.
std::vector<float> GetSide(std::span<const float> mix, Side side, float fromSeconds = 0);

/// That of a sine with the same power.
float MeasureLevel(std::span<const float> samples);
/// By the crossings of zero.
float MeasureFrequency(std::span<const float> samples);
/// The sharpest bend between three samples. A tone of 441 Hz has 0.002; a click has many times that.
float MeasureSharpestBend(std::span<const float> samples);

} // namespace Tests
} // namespace Nuvak
