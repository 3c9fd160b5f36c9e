#include "Game/Support/FractalNoise.h"

#include "NuvakEngine/Time.h"

FractalNoise::FractalNoise(float increment, float lacunarity, float octaves, const GradientNoise& noise)
    : m_Noise(noise), m_Lacunarity(lacunarity), m_WholeOctaves(static_cast<size_t>(std::max(octaves, 0.0f))),
      m_LastOctaveShare(octaves - static_cast<float>(m_WholeOctaves)),
      m_Weights(std::max<size_t>(m_WholeOctaves, 1) + 1) {
    for (float frequency = 1; float& weight : m_Weights) {
        weight = std::pow(frequency, -increment);
        frequency *= lacunarity;
    }
}

/// Moves the point on to the next octave.
float FractalNoise::SampleOctave(Vector2f& point) const {
    const float value = m_Noise.Noise2(point.x, point.y);
    point = point * m_Lacunarity;
    return value;
}

float FractalNoise::BrownianMotion(float x, float y) const {
    Vector2f point = {x, y};
    float sum = 0;
    for (size_t i = 0; i < m_WholeOctaves; ++i) sum += SampleOctave(point) * m_Weights[i];
    return sum + m_LastOctaveShare * SampleOctave(point) * m_Weights[m_WholeOctaves];
}

float FractalNoise::HybridMultifractal(float x, float y, float offset) const {
    Vector2f point = {x, y};
    float sum = (SampleOctave(point) + offset) * m_Weights[0];
    float weight = sum;
    for (size_t i = 1; i < m_WholeOctaves; ++i) {
        weight = std::min(weight, 1.0f) * ((SampleOctave(point) + offset) * m_Weights[i]);
        sum += weight;
    }
    return sum + m_LastOctaveShare * SampleOctave(point) * m_Weights.back();
}

float FractalNoise::RidgedMultifractal(float x, float y, float offset, float gain) const {
    Vector2f point = {x, y};
    const auto sampleRidge = [&] {
        const float height = offset - std::abs(SampleOctave(point));
        return height * height;
    };
    float signal = sampleRidge();
    float sum = signal;
    for (size_t i = 1; i < m_WholeOctaves; ++i) {
        signal = sampleRidge() * ClampToUnitRange(signal * gain);
        sum += signal * m_Weights[i];
    }
    return sum;
}

const FractalNoise& NoiseSampler::GetNoise() {
    static const FractalNoise kSharedNoise(1.27f, 2.04f, 8.36f);
    return kSharedNoise;
}

static float GetWanderedWay(float speed) { return Time::GetTime() * 0.01f * speed; }

float NoiseSampler::Sample(float speed) {
    return GetNoise().HybridMultifractal(GetWanderedWay(speed) * 0.01f, 15.7f, 0.65f);
}

Vector3f NoiseSampler::SampleVector(float speed) {
    const auto sampleAt = [&](float y) { return GetNoise().HybridMultifractal(GetWanderedWay(speed), y, 0.58f); };
    return {sampleAt(15.73f), sampleAt(63.94f), sampleAt(0.2f)};
}
