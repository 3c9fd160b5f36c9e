// The world of rigid bodies as scripts see it. Including this brings bodies, colliders, joints and collisions along.
//
// A hero is a body that doesn't fall over, in a capsule that doesn't stick to walls. He walks by the arrow keys:
//
//     - Rigidbody: {m_Constraints: [RotationX, RotationY, RotationZ], m_Interpolate: Interpolate}
//     - CapsuleCollider: {m_Height: 2, m_Material: Materials/Slippery}
//     - Hero
//
//     PhysicMaterial: {dynamicFriction: 0, staticFriction: 0, frictionCombine: Minimum} # Materials/Slippery.yaml
//
//     void Hero::FixedUpdate() {
//         Rigidbody& body = *GetComponent<Rigidbody>();
//         const bool stands = Physics::Raycast(body.GetPosition(), {0, -1, 0}, 1.1f);
//         const float rise = stands && Input::GetKey("space") ? 5 : body.GetVelocity().y;
//         body.SetVelocity({Input::GetAxis("Horizontal") * Speed, rise, Input::GetAxis("Vertical") * Speed});
//     }
//
// Bullets are small and fast, and would be on the other side of what they hit before anybody looks. Theirs is a
// `Rigidbody: {m_CollisionDetection: ContinuousDynamic}`; with `Continuous` only what has no body stops them.
//
// Rays also meet triggers, but for those on the layer "Ignore Raycast". A trigger that is a mesh must be convex, or it
// notices only who touches its surface.
#pragma once

#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/Collision.h"
#include "Runtime/Dynamics/ConfigurableJoint.h"
#include "Runtime/Dynamics/FixedJoint.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Runtime/Dynamics/MeshCollider.h"
#include "Runtime/Dynamics/PhysicMaterial.h"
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
