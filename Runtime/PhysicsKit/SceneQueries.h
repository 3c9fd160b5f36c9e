// Rays, sweeps and overlaps. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsWorld.h"

namespace Nuvak {

/// The nearest thing on a ray. False, with `hit` as it was, when there is none.
bool Raycast(PhysicsWorld& world, const btVector3& from, const btVector3& direction, float distance, uint32_t layers,
             ShapeHit& hit);

/// What a ball within the shape meets first on its way, while all others go on as well. The hit's distance is how far
/// the ball has come by then. Only that counts what holds the shape up, and bodies only if its own one sweeps them.
/// When a `carrier` takes the ball along, only what is heavier than that can stop it. Null, with `hit` as it was, when
/// the way is free.
const ActorRecord* Sweep(PhysicsWorld& world, const ShapeRecord& shape, const ActorRecord* carrier, float radius,
                         const btVector3& from, const btVector3& velocity, float distance, ShapeHit& hit);

/// The nearest actor that holds up the wheel, on a ray as long as the distance of `hit`. Null, with `hit` as it was,
/// when there is none.
const ActorRecord* FindGround(PhysicsWorld& world, const ShapeRecord& wheel, const btVector3& from,
                              const btVector3& direction, ShapeHit& hit);

/// Adds the shapes that the ball reaches into.
void Overlap(PhysicsWorld& world, const btVector3& center, float radius, uint32_t layers, std::vector<ShapeId>& shapes);

} // namespace Nuvak
