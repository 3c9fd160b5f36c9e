#include "Runtime/Input/TouchMouse.h"

#include "Runtime/Input/InputEvent.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Input/TouchInput.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

static constexpr float kLinesPerNotch = 3;

void TouchMouse::Update(const TouchInput& touches, InputManager& input, InputEventQueue& events, int screenHeight) {
    const int heldFingers = touches.GetHeldCount();
    for (int button = 0; button < 3; ++button)
        if (heldFingers > button || m_HeldFingers > button)
            input.SetKeyState(kMouseButton0 + button, heldFingers > button);
    m_HeldFingers = heldFingers;

    const Vector2f before = input.GetMousePosition();
    const auto moveTo = [&](Vector2f to) { input.MoveMouse(to, to - std::exchange(m_Position, to)); };
    int tapCount = 1;
    bool isCancelled = false;
    if (const int count = touches.GetTouchCount()) {
        Vector2f sum;
        for (int i = 0; i < count; ++i) {
            sum += touches.GetTouch(i)->position;
            tapCount = std::max(tapCount, touches.GetTouch(i)->tapCount);
            isCancelled |= touches.GetTouch(i)->phase == kTouchCancelled;
        }
        moveTo(sum / float(count));
    } else if (m_Hover) {
        const Vector2f place = {m_Hover->x, float(screenHeight) - m_Hover->y};
        const bool wasOutside = std::exchange(m_IsOutside, m_Hover->x < 0);
        if (wasOutside || m_IsOutside) m_Position = place; // nobody saw the way there
        moveTo(place);
    }
    if (const Vector2f way = std::exchange(m_HeldWay, {}); way != Vector2f())
        input.MoveMouse(m_Position, {way.x, -way.y});
    if (heldFingers > 0 || touches.GetTouchCount() == 0) m_Hover.reset();

    const Vector2f mouse = input.GetMousePosition();
    const auto send = [&](InputEventType type, int button, Vector2f way = {}) {
        events.Push({.type = type,
                     .mousePosition = {mouse.x, float(screenHeight) - mouse.y},
                     .delta = way,
                     .button = button,
                     .pressure = 1,
                     .clickCount = tapCount,
                     .isCancelled = isCancelled && type == kMouseUpEvent});
    };
    const std::array held = {heldFingers > 0, heldFingers > 1}; // the real mouse's right button clicks nothing
    if (mouse != before) send(held[0] || held[1] ? kMouseDragEvent : kMouseMoveEvent, held[1] ? 1 : 0);
    for (const int button : {0, 1})
        if (std::exchange(m_HeldButtons[button], held[button]) != held[button])
            send(held[button] ? kMouseDownEvent : kMouseUpEvent, button);

    const Vector2f turn = std::exchange(m_WheelTurn, {});
    input.TurnWheel(turn.y);
    if (turn != Vector2f()) send(kScrollEvent, 0, Vector2f{turn.x, -turn.y} * kLinesPerNotch);
}

} // namespace Nuvak
