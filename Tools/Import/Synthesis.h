// The instruments and tools that sound recipes are made with. They know no text: samples in, samples out.
#pragma once

#include "Runtime/AudioKit/Biquad.h"
#include "Runtime/Math/Random.h"

#include <span>
#include <vector>

namespace Nuvak {

/// The samples of one channel, or a setting with a value for each of them. Times are in frames here, and frequencies
/// are shares of the sample rate.
using Signal = std::vector<float>;

/// A wave with these levels of its harmonics; those that would fold over are left out.
Signal MakeTone(const Signal& frequency, std::span<const float> harmonics);
Signal MakeNoise(size_t frames, RandomGenerator& random);
/// Single samples with the levels of a pattern in turn. With a jitter of 1 each is anywhere in its period, at any
/// level.
Signal MakePulses(const Signal& frequency, std::span<const float> pattern, float jitter, RandomGenerator& random);
/// Moves smoothly between -1 and 1, to a new place so often.
Signal MakeDrift(size_t frames, float frequency, RandomGenerator& random);
/// Adds a sine that loses 60 dB in so many frames.
void AddRinging(Signal& signal, float frequency, float level, float decayFrames);

/// What doesn't fit is left out.
void AddSignal(Signal& to, const Signal& from, size_t start = 0, float level = 1);
void Multiply(Signal& signal, const Signal& factors);
void Filter(Signal& signal, Biquad::Kind kind, const Signal& frequency, float quality);
/// Silence stays as it is.
void Normalize(Signal& signal, float peak = 1);
/// Takes 60 dB in so many frames.
void Decay(Signal& signal, float frames);
void FadeIn(Signal& signal, size_t frames);
void FadeOut(Signal& signal, size_t frames);
/// Takes so many frames, half at most, off the end and blends them into the beginning.
void CloseLoop(Signal& signal, size_t overlap);
/// The signal in a hall whose echoes lose 60 dB in so many seconds. Two channels stand side by side.
Signal PlayInHall(const Signal& signal, int sampleRate, float seconds, float level, int channels);

} // namespace Nuvak
