// What a view sends of the component that it observes.
#pragma once

#include "Runtime/Network/StatePacker.h"

namespace Nuvak {

class Component;

/// Writes or reads the state of a transform, a rigid body, an animation or a script. False for any other class. Of the
/// first three nothing is changed by values that aren't ok; a script asks the stream itself.
bool SerializeComponent(Component& component, BitStream& stream, const NetworkMessageInfo& info);

} // namespace Nuvak
