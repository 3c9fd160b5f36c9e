#pragma once

#include "NuvakEngine/GUI.h"

/// A style of the current skin. Content/Skins/Mountain.yaml lists them.
inline const GUIStyle& Style(std::string_view name) { return GUI::GetSkin().GetStyle(name); }
