// The mouse or finger in the plane of the level, for whatever is dragged there. Screen points are pixels from the
// bottom left.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace LevelPointer {

Vector3 GetPosition();
Vector3 ToLevel(Vector2 screenPoint);
/// The key that makes dragged things snap to a grid.
bool IsSnapHeld();

} // namespace LevelPointer
