#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

Vector3f PerpendicularUnitVector(const Vector3f& v) {
    // Crossing with the axis that lies farther away keeps the result long enough to divide by its length.
    constexpr float kHalfSqrt = 0.70710677f;
    return Normalize(std::abs(v.z) > kHalfSqrt ? Vector3f{0, -v.z, v.y} : Vector3f{-v.y, v.x, 0});
}

void OrthonormalizeVectors(Vector3f& a, Vector3f& b) {
    const float lengthOfA = a.Length();
    a = lengthOfA > kMathEpsilon ? a / lengthOfA : Vector3f::kRight;

    b -= a * Dot(a, b);
    const float lengthOfB = b.Length();
    b = lengthOfB >= kMathEpsilon ? b / lengthOfB : PerpendicularUnitVector(a);
}

} // namespace Nuvak
