// How the mass of a body is spread over its shapes. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <span>

struct ShapeRecord;

struct MassDistribution {
    PhysicsPose frame; ///< its origin is the centre of mass, its axes are those about which the body turns evenly
    Vector3f inertia;  ///< about these axes
};

/// All shapes are equally dense.
MassDistribution DistributeMass(float mass, std::span<ShapeRecord* const> shapes);
