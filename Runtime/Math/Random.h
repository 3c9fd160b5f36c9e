// The random numbers of scripts and particles: Marsaglia's xorshift128. The same seed gives the same numbers
// everywhere.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <cstdint>

namespace Nuvak {

class RandomGenerator {
public:
    explicit RandomGenerator(uint32_t seed) { SetSeed(seed); }

    void SetSeed(uint32_t seed) {
        m_State[0] = seed;
        for (int i = 1; i < 4; ++i) m_State[i] = m_State[i - 1] * 1812433253u + 1;
    }

    uint32_t Get() {
        const uint32_t t = m_State[0] ^ (m_State[0] << 11);
        const uint32_t last = m_State[3];
        m_State[0] = m_State[1];
        m_State[1] = m_State[2];
        m_State[2] = last;
        return m_State[3] = last ^ (last >> 19) ^ t ^ (t >> 8);
    }

    /// From 0 to 1, both included.
    float GetFloat() { return static_cast<float>(Get() & 0x7fffff) * 1.1920930e-7f; }

    /// Both ends included.
    float Range(float a, float b) {
        const float t = GetFloat();
        return t * a + (1 - t) * b;
    }
    /// From `a` on, without `b`, which may lie on either side. `a` itself when they are equal.
    int RangeInt(int a, int b);

    Vector3f OnUnitSphere();
    Vector3f InsideUnitSphere();
    /// Weights of a triangle's corners that sum to 1.
    Vector3f BarycentricWeights();

private:
    uint32_t m_State[4];
};

} // namespace Nuvak
