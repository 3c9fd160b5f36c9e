#include "Runtime/Input/InputEvent.h"

#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/PerPlayer.h"

namespace Nuvak {

void InputEventQueue::Push(InputEvent event) {
    if (event.type == kIgnoredEvent) return;
    event.modifiers |= m_HeldModifiers;
    if (event.type == kMouseMoveEvent) {
        m_LastEvent = event;
        return;
    }
    if (event.type == kMouseDownEvent || event.type == kMouseUpEvent || event.type == kKeyDownEvent)
        m_LastInputTime = GetTimeManager().GetRealtimeSinceStartup();
    m_Events.push_back(event);
}

bool InputEventQueue::Pop(InputEvent& event, bool isControlHeld) {
    while (!m_Events.empty()) {
        event = m_Events.front();
        m_Events.pop_front();
        if (event.type > kMouseDragEvent)
            event.mousePosition = m_LastEvent.mousePosition;
        else if (!MovesPointer(event, isControlHeld))
            continue;
        m_LastEvent = event;
        return true;
    }
    return false;
}

/// A drag that leads nowhere is none.
bool InputEventQueue::MovesPointer(const InputEvent& event, bool isControlHeld) {
    if (!m_Finger || (event.type == kMouseDownEvent && !isControlHeld)) m_Finger = event.finger;
    if (m_Finger != event.finger) return false;
    if (event.type == kMouseUpEvent) m_Finger.reset();
    return event.type != kMouseDragEvent || event.mousePosition != m_LastEvent.mousePosition;
}

InputEventQueue& GetInputEventQueue() {
    static PerPlayer<InputEventQueue> queue;
    return *queue;
}

} // namespace Nuvak
