// The mouse or finger in the plane of the level, for whatever is dragged there. It is the finger that came down alone:
// others may use the buttons meanwhile. Screen points are pixels from the bottom left.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace LevelPointer {

Vector3 GetPosition();
Vector2 GetScreenPoint();
/// Whether it is down and stays so.
bool IsHeld();
Vector3 ToLevel(Vector2 screenPoint);
/// The key that makes dragged things snap to a grid.
bool IsSnapHeld();

} // namespace LevelPointer
