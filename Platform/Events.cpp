#include "Platform/Events.h"

#include "Platform/Clock.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

namespace {

// What still counts as another tap at the same place.
constexpr double kTapSeconds = 0.35;
constexpr float kTapDistance = 30;

} // namespace

void EventQueue::Push(PlatformEvent event) {
    if (auto* touch = std::get_if<TouchEvent>(&event); touch && !Complete(*touch)) return;
    m_Events.push_back(std::move(event));
    if (!std::holds_alternative<WindowSizeEvent>(m_Events.back())) return;
    for (const TouchEvent& touch : m_Touches)
        Push(TouchEvent{.touch = touch.touch, .phase = kTouchStationary, .position = touch.position});
}

void EventQueue::CancelTouches() {
    while (!m_Touches.empty()) {
        const TouchEvent& touch = m_Touches.back();
        Push(TouchEvent{.touch = touch.touch, .phase = kTouchCancelled, .position = touch.position});
    }
}

bool EventQueue::IsTouching(int64_t touch) const {
    return std::ranges::find(m_Touches, touch, &TouchEvent::touch) != m_Touches.end();
}

bool EventQueue::Pop(PlatformEvent& event) {
    if (m_Next == m_Events.size()) {
        m_Events.clear();
        m_Next = 0;
        return false;
    }
    event = std::move(m_Events[m_Next++]);
    return true;
}

bool EventQueue::Complete(TouchEvent& event) {
    event.time = MonotonicSeconds();
    const auto last = std::ranges::find(m_Touches, event.touch, &TouchEvent::touch);
    if (event.phase == kTouchBegan) {
        if (last != m_Touches.end()) return false;
        const bool isNextTap =
            event.time - m_LastTap.time < kTapSeconds && (event.position - m_LastTap.position).Length() < kTapDistance;
        event.tapCount = isNextTap ? m_LastTap.tapCount + 1 : 1;
        event.previousPosition = event.position;
        m_Touches.push_back(event);
        return true;
    }

    if (last == m_Touches.end()) return false;
    event.tapCount = last->tapCount;
    event.previousPosition = last->position;
    *last = event;
    if (event.phase == kTouchEnded) m_LastTap = event;
    if (IsEnd(event.phase)) m_Touches.erase(last);
    return true;
}

} // namespace Nuvak
