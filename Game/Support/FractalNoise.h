// Sums of gradient noise, each octave finer and weaker than the last, in Musgrave's three forms.
#pragma once

#include "Game/Support/GradientNoise.h"

#include <vector>

class FractalNoise {
public:
    /// Each octave is `lacunarity` times as fine as the last, and weaker by that to the power of `increment`. A
    /// fraction of an octave counts for as much.
    FractalNoise(float increment, float lacunarity, float octaves, const GradientNoise& noise = {});

    /// The plain sum, equally rough everywhere.
    float BrownianMotion(float x, float y) const;
    /// Smooth where it is low and rough where it is high. Lies around `offset`.
    float HybridMultifractal(float x, float y, float offset) const;
    /// With sharp crests.
    float RidgedMultifractal(float x, float y, float offset, float gain) const;

private:
    float SampleOctave(Vector2f& point) const;

    GradientNoise m_Noise;
    float m_Lacunarity;
    size_t m_WholeOctaves;
    float m_LastOctaveShare;
    std::vector<float> m_Weights;
};

/// Values that wander with time, from one noise that all share.
namespace NoiseSampler {

const FractalNoise& GetNoise();
float Sample(float speed);
Vector3f SampleVector(float speed);

} // namespace NoiseSampler
