// What a script with "OnGUI" includes: controls, skins and automatic layout. Runtime/GUI/GUI.h shows how they are used.
#pragma once

#include "Runtime/GUI/GUI.h"
#include "Runtime/GUI/GUIAutoLayout.h"
