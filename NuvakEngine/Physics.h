// The world of rigid bodies as scripts see it. Including this brings bodies, colliders, joints and collisions along.
#pragma once

#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/Collision.h"
#include "Runtime/Dynamics/ConfigurableJoint.h"
#include "Runtime/Dynamics/FixedJoint.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Runtime/Dynamics/MeshCollider.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Dynamics/RaycastHit.h"
#include "Runtime/Scripting/ScriptArray.h"

namespace Nuvak {

/// A mask has one bit for each layer to be asked. Directions may have any length; without one nothing is hit.
namespace Physics {

inline constexpr int kAllLayers = -1;
inline constexpr int kDefaultRaycastLayers = ~(1 << 2); ///< all but "Ignore Raycast"

Vector3f GetGravity();
void IgnoreLayerCollision(int layer1, int layer2, bool ignore = true);

/// Whether the ray hits anything.
bool Raycast(const Vector3f& origin, const Vector3f& direction, float distance = kInfinity,
             int mask = kDefaultRaycastLayers);
/// The nearest hit. `hit` stays as it is when there is none.
bool Raycast(const Vector3f& origin, const Vector3f& direction, RaycastHit& hit, float distance = kInfinity,
             int mask = kDefaultRaycastLayers);
/// The colliders that a ball reaches into.
ScriptArray<Ref<Collider>> OverlapSphere(const Vector3f& position, float radius, int mask = kAllLayers);

} // namespace Physics

} // namespace Nuvak
