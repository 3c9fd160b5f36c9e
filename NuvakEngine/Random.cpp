#include "NuvakEngine/Random.h"

#include "Runtime/Scripting/MonoManager.h"

namespace Nuvak {

static RandomGenerator& GetGenerator() { return GetManager<MonoManager>()->GetRandomGenerator(); }

namespace Random {

float GetValue() { return GetGenerator().GetFloat(); }
float Range(float a, float b) { return GetGenerator().Range(a, b); }
int Range(int a, int b) { return GetGenerator().RangeInt(a, b); }

Vector3f GetOnUnitSphere() { return GetGenerator().OnUnitSphere(); }
Vector3f GetInsideUnitSphere() { return GetGenerator().InsideUnitSphere(); }

Vector2f GetPointInUnitCircle() {
    const float angle = Range(0.0f, 2 * kPi);
    return Vector2f{std::cos(angle), std::sin(angle)} * std::sqrt(GetValue());
}

} // namespace Random

} // namespace Nuvak
