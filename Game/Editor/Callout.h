// A line of text on a small panel, for "OnGUI".
#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"

/// Stands with the middle of its lower edge on `foot`, as far as the screen lets it.
void DrawCallout(Vector2 foot, std::string_view text, const GUIStyle& panel);

/// Above the toolbar, while the pointer rests on `place`.
void ShowTip(const Rect& place, std::string_view text);
