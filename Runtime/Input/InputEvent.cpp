#include "Runtime/Input/InputEvent.h"

#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/PerPlayer.h"

namespace Nuvak {

void InputEventQueue::Push(InputEvent event) {
    if (event.type == kIgnoredEvent) return;
    event.modifiers |= m_HeldModifiers;
    m_LastEvent = event;
    if (event.type == kMouseMoveEvent) return;
    if (event.type == kMouseDownEvent || event.type == kMouseUpEvent || event.type == kKeyDownEvent)
        m_LastInputTime = GetTimeManager().GetRealtimeSinceStartup();
    m_Events.push_back(event);
}

bool InputEventQueue::Pop(InputEvent& event) {
    if (m_Events.empty()) return false;
    event = m_Events.front();
    m_Events.pop_front();
    return true;
}

InputEventQueue& GetInputEventQueue() {
    static PerPlayer<InputEventQueue> queue;
    return *queue;
}

} // namespace Nuvak
