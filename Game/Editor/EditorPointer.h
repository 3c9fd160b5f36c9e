// The mouse or finger as the editor's tools see it. Screen points are pixels from the bottom left.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

#include <optional>

namespace EditorPointer {

inline constexpr float kToolbarHeight = 100;
/// As the GUI counts, from the top.
inline float GetToolbarTop() { return static_cast<float>(Screen::GetHeight()) - kToolbarHeight; }

/// Whether no bar and no window comes between a point of the screen and the level.
bool ReachesLevel(Vector2 screenPoint);
inline bool ReachesLevel() { return ReachesLevel(ToVector2(Input::GetMousePosition())); }
/// Where a single finger has come down on the level in this frame. The rest of a double click that has closed a window
/// doesn't count.
std::optional<Vector2> GetPress();

bool IsShiftHeld();

} // namespace EditorPointer
