#pragma once

#include "Runtime/Math/Vector2f.h"

#include <optional>

namespace Nuvak {

class InputEventQueue;
class InputManager;
class TouchInput;

/// Makes a mouse of the fingers. For scripts as many buttons are held as fingers, up to three, and the pointer is in
/// the middle of them. The GUI hears of each finger where it is, since nobody touches what lies between two. Without
/// fingers both follow the real mouse.
class TouchMouse {
public:
    /// Pixels from the top left; below 0 outside of the window.
    void Hover(Vector2f position) { m_Hover = position; }
    /// To the right and down, while the window holds the pointer. This is a way of the hand and not one over the
    /// screen: in a window of any size, it is in the same measure.
    void MoveHeld(Vector2f way) { m_HeldWay += way; }
    /// Notches to the right and away from the user.
    void TurnWheel(Vector2f notches) { m_WheelTurn += notches; }

    /// Once a frame, when its touches are known. While the window holds the pointer, only drags are ways of the mouse;
    /// a press in another place is none. For the GUI the pointer is outside then: nobody sees what it would press.
    void Update(const TouchInput& touches, InputManager& input, InputEventQueue& events, int screenHeight,
                bool isPointerHeld = false);

private:
    void TellGUIOfFingers(const TouchInput& touches, InputEventQueue& events, int screenHeight, bool isPointerHeld);
    void MoveScriptsPointer(const TouchInput& touches, InputManager& input, int screenHeight, bool isPointerHeld);

    int m_HeldFingers = 0;
    Vector2f m_Position;
    std::optional<Vector2f> m_Hover; // that isn't followed yet
    bool m_IsOutside = true;         // of the window
    bool m_IsHidden = false;         // from the GUI, since the pointer was held
    bool m_IsPressHidden = false;    // the mouse's last press came while the pointer was held
    Vector2f m_HeldWay;
    Vector2f m_WheelTurn;
};

} // namespace Nuvak
