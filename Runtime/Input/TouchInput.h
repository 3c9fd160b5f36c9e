// The fingers on the screen, as scripts read them: each finger keeps one number from its first touch to its last, and
// is in one phase a frame, whatever happened within it.
#pragma once

#include "Platform/Events.h"

#include <array>
#include <optional>

namespace Nuvak {

struct Touch {
    int fingerID = 0;
    Vector2f position;      ///< pixels from the bottom left
    Vector2f deltaPosition; ///< the way of this frame
    float deltaTime = 0;    ///< from the finger's last event before this frame to the last one in it
    int tapCount = 0;
    TouchPhase phase = kTouchCancelled;
};

class TouchInput {
public:
    /// Takes an event between two frames. Fingers beyond the sixteenth are passed over.
    void Track(const TouchEvent& event, int screenHeight);
    /// Moves on to the next frame: fingers that ended are gone, the others rest until their next event.
    void EndFrame();

    /// Those of this frame, also those that just ended, by ascending finger ID.
    int GetTouchCount() const;
    /// Null when there aren't that many.
    const Touch* GetTouch(int index) const;

    /// Fingers that are still down.
    int GetHeldCount() const;
    bool IsMouse(int fingerID) const { return m_Fingers[size_t(fingerID)].platformTouch == kMouseTouch; }
    /// Whether the platform's touch is one of them.
    bool IsHeld(int64_t platformTouch) const;

private:
    struct Finger {
        Touch touch = {};
        int64_t platformTouch = 0;
        double time = 0; // of the last event
        bool isUsed = false;
        bool isUpdated = false;               // in this frame
        std::optional<TouchPhase> pendingEnd; // of a touch that ended in the frame in which it began

        bool IsHeld() const;
    };

    Finger* FindOrStartFinger(const TouchEvent& event);

    std::array<Finger, 16> m_Fingers;
};

TouchInput& GetTouchInput();

} // namespace Nuvak
