// What no control does, a script makes of the event itself. To drag things from slot to slot, the function of each
// window with slots says:
//
//     Event& event = Event::GetCurrent();
//     for (Slot& slot : Slots) {
//         if (!slot.Place.Contains(event.mousePosition.x, event.mousePosition.y)) continue;
//         if (event.type == kMouseDownEvent) {
//             m_Dragged = &slot;
//             event.Use();
//         }
//         if (event.type == kMouseUpEvent && m_Dragged) std::swap(slot.Thing, m_Dragged->Thing);
//     }
//
// "OnGUI" comes after the windows, and sets `m_Dragged` to null at each release. If
// `GUIUtility::GetDidGUIWindowsEatLastEvent()` is false there, the thing was let go beside all windows.
#pragma once

#include "Runtime/Input/InputEvent.h"

#include <string>
#include <string_view>

namespace Nuvak {

/// What "OnGUI" is called for. Each call has a copy of its own, whose pointer position is that inside the innermost
/// group, scroll area or window.
struct Event : InputEvent {
    /// Throws outside of "OnGUI".
    static Event& GetCurrent();

    /// A press of a key such as "a", "left", "[7]" or "f1", behind any of '#' for shift, '^' for control, '&' for alt
    /// and '%' for command. An unknown key is reported and has no code.
    static Event ParseKeyEvent(std::string_view description);

    /// The type as controls see it: input is to be ignored while the GUI is disabled, and clicks outside of the clip.
    InputEventType GetType() const;
    /// The same, but the control that is pressed or has the keys keeps its events outside of the clip.
    InputEventType GetTypeForControl(int controlID) const;
    /// Keeps the event from all controls and scripts that follow.
    void Use() { type = kUsedEvent; }

    bool IsKey() const;
    bool IsMouse() const;
    bool HasShift() const { return modifiers & kShiftModifier; }

    /// The same key or the same place, with the same type and modifiers.
    bool operator==(const Event& other) const;
    int GetHashCode() const;
    std::string ToString() const;
};

std::string_view GetEventTypeName(InputEventType type);

} // namespace Nuvak
