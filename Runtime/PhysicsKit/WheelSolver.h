// Lets wheels carry, drive and brake their body. Only sources of this room include it.
//
// Each wheel looks for the ground with one ray. There it gives three impulses: the suspension's, and the tyre's along
// and across its way. Each is the one that fits the velocities at the end of the step, so that stiff springs and
// grippy tyres stay calm. The wheels of a body take turns a few times, since each changes what the others find.
#pragma once

#include "Runtime/PhysicsKit/PhysicsWorld.h"

namespace Nuvak {

/// Changes the velocities of the body and of what it stands on. After the forces of a step, and before its contacts.
void SolveWheels(PhysicsWorld& world, ActorRecord& actor, const PhysicsSettings& settings, float seconds);

} // namespace Nuvak
