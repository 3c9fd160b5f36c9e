// Perlin's gradient noise: a random slope at every whole coordinate, and smooth blends between them. It is 0 at those
// points, stays between -1 and 1, and repeats every 256.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <array>
#include <cstdint>

using namespace Nuvak;

/// Coordinates must lie above -4096.
class GradientNoise {
public:
    /// Seeded by the clock.
    GradientNoise();
    /// The same seed gives the same noise.
    explicit GradientNoise(uint32_t seed);

    float Noise1(float x) const;
    float Noise2(float x, float y) const;
    float Noise3(float x, float y, float z) const;

private:
    static constexpr int kPeriod = 256;

    /// The next coordinate of a lattice point, stirred into those before it. Gives a place in the tables.
    size_t Hash(size_t hash, int coordinate) const {
        return m_Permutation[(hash + static_cast<size_t>(coordinate)) % kPeriod];
    }

    std::array<uint8_t, kPeriod> m_Permutation;
    std::array<float, kPeriod> m_Gradients1;
    std::array<Vector2f, kPeriod> m_Gradients2;
    std::array<Vector3f, kPeriod> m_Gradients3;
};
