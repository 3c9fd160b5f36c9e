#include "Runtime/Math/Random.h"

namespace Nuvak {

int RandomGenerator::RangeInt(int a, int b) {
    // Unsigned, since the distance of two ints may not fit one.
    const uint32_t from = static_cast<uint32_t>(a), to = static_cast<uint32_t>(b);
    if (a < b) return static_cast<int>(from + Get() % (to - from));
    if (a > b) return static_cast<int>(from - Get() % (from - to));
    return a;
}

Vector3f RandomGenerator::OnUnitSphere() {
    const float z = Range(-1, 1);
    const float angle = Range(0, 2 * kPi);
    const float radius = std::sqrt(1 - z * z);
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

Vector3f RandomGenerator::InsideUnitSphere() {
    const Vector3f direction = OnUnitSphere();
    return direction * std::pow(GetFloat(), 0.33333334f);
}

Vector3f RandomGenerator::BarycentricWeights() {
    float a = GetFloat();
    float b = GetFloat();
    if (a + b > 1) {
        a = 1 - a;
        b = 1 - b;
    }
    return {a, b, 1 - a - b};
}

} // namespace Nuvak
