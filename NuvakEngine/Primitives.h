#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Scripting/Ref.h"

namespace Nuvak {

enum class PrimitiveType { Sphere = 0, Capsule = 1, Cylinder = 2, Cube = 3, Plane = 4 };

/// A new game object at the origin that is drawn as a built-in mesh and has a collider fitted to it. Null for a number
/// that is no type.
Ref<GameObject> CreatePrimitive(PrimitiveType type);

} // namespace Nuvak
