#pragma once

#include "Runtime/Math/Vector2f.h"

#include <array>

class InputEventQueue;
class InputManager;
class TouchInput;

/// Makes a mouse of the fingers, for scripts and the GUI: as many buttons are held as fingers, up to three, and the
/// pointer is in the middle of them.
class TouchMouse {
public:
    /// Once a frame, when its touches are known.
    void Update(const TouchInput& touches, InputManager& input, InputEventQueue& events, int screenHeight);

private:
    int m_HeldFingers = 0;
    Vector2f m_Position;
    std::array<bool, 2> m_HeldButtons = {}; // as the GUI knows them
};
