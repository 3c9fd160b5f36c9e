// What the GUI hears of the user: presses, drags and releases of the pointer, its wheel and the keys, in the order in
// which they happened.
#pragma once

#include "Runtime/Math/Vector2f.h"

#include <cstdint>
#include <deque>
#include <optional>
#include <string>

namespace Nuvak {

enum InputEventType {
    kMouseDownEvent = 0,
    kMouseUpEvent = 1,
    kMouseMoveEvent = 2,
    kMouseDragEvent = 3,
    kKeyDownEvent = 4,
    kKeyUpEvent = 5,
    kScrollEvent = 6,
    kRepaintEvent = 7,
    kLayoutEvent = 8,
    kDragOverEvent = 9, ///< of something from another program
    kDropEvent = 10,
    kIgnoredEvent = 11,
    kUsedEvent = 12, ///< somebody has dealt with it
};

enum InputEventModifiers {
    kShiftModifier = 1,
    kControlModifier = 2,
    kAltModifier = 4,
    kCommandModifier = 8,
    kFunctionKeyModifier = 64,
};

struct InputEvent {
    InputEventType type = kIgnoredEvent;
    Vector2f mousePosition = {}; ///< pixels from the top left
    Vector2f delta = {};
    int button = 0; ///< 1 while another finger is down too
    int modifiers = 0;
    float pressure = 0;
    int clickCount = 0;
    int finger = 0;           ///< that presses, drags or lets go
    bool isCancelled = false; ///< a release that the user didn't mean: the window has lost the focus
    char32_t character = 0;
    int keyCode = 0;
    std::string commandName = {}; ///< empty in all events that the player makes
};

/// The GUI has one pointer, and hears of one finger at a time: the last one that came down. But a finger on a control
/// keeps the pointer until it lets go, whatever the others do.
class InputEventQueue {
public:
    /// Mouse moves don't wait in the queue: only the last one counts.
    void Push(InputEvent event);
    /// All events from here on get these.
    void SetHeldModifiers(int modifiers) { m_HeldModifiers = modifiers; }
    /// Takes the oldest event out that the GUI has to hear of. False when there is none. Only the GUI knows whether the
    /// press before has met a control.
    bool Pop(InputEvent& event, bool isControlHeld = false);
    /// Events that nobody took in their frame are dropped.
    void EndFrame() { m_Events.clear(); }

    /// The last event that was taken out, or a later move: where the pointer is.
    const InputEvent& GetLastEvent() const { return m_LastEvent; }
    /// When a button or key was last pressed or a button released, in seconds since the start. Cursors blink from
    /// there.
    double GetLastInputTime() const { return m_LastInputTime; }

private:
    bool MovesPointer(const InputEvent& event, bool isControlHeld);

    std::deque<InputEvent> m_Events;
    std::optional<int> m_Finger; // that has the pointer
    InputEvent m_LastEvent;
    int m_HeldModifiers = 0;
    double m_LastInputTime = 0;
};

InputEventQueue& GetInputEventQueue();

} // namespace Nuvak
