#include "Runtime/Input/TouchMouse.h"

#include "Runtime/Input/InputEvent.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Input/TouchInput.h"

#include <algorithm>
#include <utility>

void TouchMouse::Update(const TouchInput& touches, InputManager& input, InputEventQueue& events, int screenHeight) {
    const int heldFingers = touches.GetHeldCount();
    for (int button = 0; button < 3; ++button)
        if (heldFingers > button || m_HeldFingers > button)
            input.SetKeyState(kMouseButton0 + button, heldFingers > button);
    m_HeldFingers = heldFingers;

    int tapCount = 1;
    if (const int count = touches.GetTouchCount()) {
        Vector2f sum;
        for (int i = 0; i < count; ++i) {
            sum += touches.GetTouch(i)->position;
            tapCount = std::max(tapCount, touches.GetTouch(i)->tapCount);
        }
        const Vector2f position = sum / float(count);
        input.MoveMouse(position, position - std::exchange(m_Position, position));
    }

    const Vector2f mouse = input.GetMousePosition();
    const auto send = [&](InputEventType type, int button) {
        events.Push({.type = type,
                     .mousePosition = {mouse.x, float(screenHeight) - mouse.y},
                     .button = button,
                     .pressure = 1,
                     .clickCount = tapCount});
    };
    const std::array held = {input.IsKeyHeld(kMouseButton0), input.IsKeyHeld(kMouseButton0 + 1)};
    const Vector3f delta = input.GetMouseDelta();
    if (delta.LengthSquared() > 1e-6f) send(held[0] || held[1] ? kMouseDragEvent : kMouseMoveEvent, held[1] ? 1 : 0);
    for (const int button : {0, 1})
        if (std::exchange(m_HeldButtons[button], held[button]) != held[button])
            send(held[button] ? kMouseDownEvent : kMouseUpEvent, button);
}
