// How the mass of a body is spread over its shapes, and how that lets it turn. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <span>

class btRigidBody;

namespace Nuvak {

struct ShapeRecord;

struct MassDistribution {
    PhysicsPose frame; ///< its origin is the centre of mass, its axes are those about which the body turns evenly
    Vector3f inertia;  ///< about these axes
};

/// All shapes are equally dense.
MassDistribution DistributeMass(float mass, std::span<ShapeRecord* const> shapes);

/// Lets a body with frozen turns answer a push as if something held it. Bullet only drops the frozen part of each turn:
/// a long body that lies askew then turns another way than it is pushed, and the solver drives it ever faster. This
/// holds until the body's pose or mass changes.
void UncoupleFrozenTurns(btRigidBody& body);

} // namespace Nuvak
