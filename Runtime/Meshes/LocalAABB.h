#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Math/AABB.h"

namespace Nuvak {

/// The box around what an object shows, in its own space: that of its renderer while this draws, else that of its
/// mesh. False, and an empty box, when it has neither.
bool CalculateLocalAABB(const GameObject& gameObject, AABB& box);

/// The same for the object that a new component is to fit, or `otherwise` when there is nothing.
AABB GetBoundsToFit(const Component& component, const AABB& otherwise);

} // namespace Nuvak
