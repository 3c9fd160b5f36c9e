// Rays, sweeps and overlaps. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsWorld.h"

namespace Nuvak {

/// The nearest thing on the way of a ball, which is a ray when it has no radius. False, with `hit` as it was, when
/// there is none. With `mover`, only that counts what holds its shapes up, and bodies only if it sweeps them.
bool Sweep(PhysicsWorld& world, const btVector3& from, const btVector3& direction, float distance, float radius,
           uint32_t layers, ShapeHit& hit, const ActorRecord* mover = nullptr);

/// The nearest actor that holds up the body's shapes, on a ray as long as the distance of `hit`. Null, with `hit` as it
/// was, when there is none.
const ActorRecord* FindGroundOnRay(PhysicsWorld& world, const ActorRecord& body, const btVector3& from,
                                   const btVector3& direction, uint32_t layers, ShapeHit& hit);

/// Adds the shapes that the ball reaches into.
void Overlap(PhysicsWorld& world, const btVector3& center, float radius, uint32_t layers, std::vector<ShapeId>& shapes);

} // namespace Nuvak
