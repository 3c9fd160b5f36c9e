#include "NuvakEngine/Physics.h"

#include "Runtime/Dynamics/PhysicsManager.h"

namespace Nuvak {

namespace Physics {

Vector3f GetGravity() { return GetPhysicsManager().GetGravity(); }

void IgnoreLayerCollision(int layer1, int layer2, bool ignore) {
    GetPhysicsManager().IgnoreLayerCollision(layer1, layer2, ignore);
}

bool Raycast(const Vector3f& origin, const Vector3f& direction, float distance, int mask) {
    return direction.Length() > kMathEpsilon &&
           GetPhysicsManager().RaycastTest(origin, Normalize(direction), distance, static_cast<uint32_t>(mask));
}

bool Raycast(const Vector3f& origin, const Vector3f& direction, RaycastHit& hit, float distance, int mask) {
    return direction.Length() > kMathEpsilon &&
           GetPhysicsManager().Raycast(origin, Normalize(direction), distance, hit, static_cast<uint32_t>(mask));
}

ScriptArray<Ref<Collider>> OverlapSphere(const Vector3f& position, float radius, int mask) {
    const auto colliders = GetPhysicsManager().OverlapSphere(position, radius, static_cast<uint32_t>(mask));
    return {colliders.begin(), colliders.end()};
}

} // namespace Physics

} // namespace Nuvak
