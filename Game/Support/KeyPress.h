#pragma once

#include "NuvakEngine/GUI.h"

using namespace Nuvak;

/// Whether the event that "OnGUI" is called for is the press of a key.
inline bool IsKeyPressed(int keyCode) {
    const Event& event = Event::GetCurrent();
    return event.type == kKeyDownEvent && event.keyCode == keyCode;
}
