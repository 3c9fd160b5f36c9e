// What the user, the device and the desktop do, as plain values in one queue. Two sources fill it, DesktopEvents and
// EventFile, and whoever runs the frames empties it before each frame.
#pragma once

#include "Platform/Window.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Math/Vector3f.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace Nuvak {

enum TouchPhase { kTouchBegan, kTouchMoved, kTouchStationary, kTouchEnded, kTouchCancelled };

constexpr bool IsEnd(TouchPhase phase) { return phase == kTouchEnded || phase == kTouchCancelled; }

constexpr int64_t kMouseTouch = 0; // the left mouse button

/// Positions are pixels from the top left of the window. A source fills the first three fields, the queue the others.
struct TouchEvent {
    int64_t touch = 0; // the same from the beginning to the end of a touch
    TouchPhase phase = kTouchBegan;
    Vector2f position = {};
    Vector2f previousPosition = {};
    int tapCount = 0; // 2 for the second tap at one place, and so on
    double time = 0;
};

/// The mouse has moved without being a finger.
struct HoverEvent {
    Vector2f position = {};
};

/// The way of a mouse whose pointer the window holds: pixels to the right and down.
struct MouseWayEvent {
    Vector2f way = {};
};

/// Notches to the right, and away from the user.
struct WheelEvent {
    Vector2f turn = {};
};

/// A held key repeats its press. Those of the mouse's buttons that are no finger are keys too.
struct KeyEvent {
    int keyCode = 0; // of KeyCodes.h
    bool isPressed = false;
};

struct TextEvent {
    std::string text;
};

/// What an input method is still putting together. Empty once it is typed or given up.
struct CompositionEvent {
    std::string text;
};

/// What the device's sensor feels, in g along its own axes: x to its right, y to its top, z out of its screen. A device
/// at rest on a table feels (0, 0, -1).
struct AccelerationEvent {
    Vector3f acceleration = {};
};

/// The device is held in another way. A desktop never says so.
struct TurnEvent {
    DeviceOrientation orientation = kOrientationUnknown;
};

struct WindowSizeEvent {
    int width = 0;
    int height = 0;
};

/// The window's picture has to be drawn again: something has covered it.
struct ExposeEvent {};

/// The user turned to something else, or came back.
struct PauseEvent {};
struct ResumeEvent {};

struct QuitEvent {};

using PlatformEvent =
    std::variant<TouchEvent, HoverEvent, MouseWayEvent, WheelEvent, KeyEvent, TextEvent, AccelerationEvent, TurnEvent,
                 WindowSizeEvent, ExposeEvent, PauseEvent, ResumeEvent, QuitEvent, CompositionEvent>;

class EventQueue {
public:
    /// Touches that are moved or ended without having begun are dropped. After another size of the window those that
    /// rest are told again, since scripts count from its bottom.
    void Push(PlatformEvent event);
    /// Cuts every touch off, as when the user turns to something else.
    void CancelTouches();
    /// Whether this touch has begun and not ended.
    bool IsTouching(int64_t touch) const;

    /// Takes the oldest event out. False when there is none.
    bool Pop(PlatformEvent& event);

private:
    bool Complete(TouchEvent& event);

    std::vector<PlatformEvent> m_Events;
    size_t m_Next = 0;                 // the oldest event that is still to be taken
    std::vector<TouchEvent> m_Touches; // the last event of each touch that hasn't ended
    TouchEvent m_LastTap;
};

} // namespace Nuvak
