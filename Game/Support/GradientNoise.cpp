#include "Game/Support/GradientNoise.h"

#include "Platform/Clock.h"
#include "Runtime/Math/Random.h"

#include <numeric>

namespace {

/// One coordinate as the cell of the lattice that it lies in, and the way into that.
struct LatticePlace {
    int cell;
    float rest;

    explicit LatticePlace(float coordinate) {
        constexpr float kOffset = 4096;   // so that cutting off rounds down
        constexpr float kLargest = 1e18f; // the high octaves of a fractal go far beyond an int
        const float shifted = std::min(coordinate + kOffset, kLargest);
        const auto whole = static_cast<int64_t>(shifted);
        cell = static_cast<int>(whole & 255);
        rest = shifted - static_cast<float>(whole);
    }

    /// Between what the two ends of the cell give for their coordinate and their distance.
    float Blend(auto atEnd) const {
        return Lerp(atEnd(cell, rest), atEnd(cell + 1, rest - 1), rest * rest * (3 - 2 * rest));
    }
};

float DrawComponent(RandomGenerator& random) { return static_cast<float>(random.RangeInt(-256, 256)) / 256; }

Vector3f DrawDirection(RandomGenerator& random, int dimensions) {
    Vector3f direction;
    while (direction == Vector3f::kZero)
        for (int axis = 0; axis < dimensions; ++axis) direction[axis] = DrawComponent(random);
    return Normalize(direction);
}

} // namespace

GradientNoise::GradientNoise() : GradientNoise(static_cast<uint32_t>(static_cast<uint64_t>(CalendarSeconds() * 1e6))) {}

GradientNoise::GradientNoise(uint32_t seed) {
    RandomGenerator random(seed);
    for (size_t i = 0; i < kPeriod; ++i) {
        m_Gradients1[i] = DrawComponent(random);
        const Vector3f flat = DrawDirection(random, 2);
        m_Gradients2[i] = {flat.x, flat.y};
        m_Gradients3[i] = DrawDirection(random, 3);
    }
    std::iota(m_Permutation.begin(), m_Permutation.end(), 0);
    for (size_t i = kPeriod - 1; i > 0; --i) std::swap(m_Permutation[i], m_Permutation[random.Get() % kPeriod]);
}

float GradientNoise::Noise1(float x) const {
    return LatticePlace(x).Blend([&](int i, float dx) { return dx * m_Gradients1[Hash(0, i)]; });
}

float GradientNoise::Noise2(float x, float y) const {
    const LatticePlace alongX(x);
    return LatticePlace(y).Blend([&](int j, float dy) {
        return alongX.Blend([&](int i, float dx) { return Dot({dx, dy}, m_Gradients2[Hash(Hash(0, i), j)]); });
    });
}

float GradientNoise::Noise3(float x, float y, float z) const {
    const LatticePlace alongX(x), alongY(y);
    return LatticePlace(z).Blend([&](int k, float dz) {
        return alongY.Blend([&](int j, float dy) {
            return alongX.Blend([&](int i, float dx) {
                return Dot({dx, dy, dz}, m_Gradients3[(Hash(Hash(0, i), j) + static_cast<size_t>(k)) % kPeriod]);
            });
        });
    });
}
