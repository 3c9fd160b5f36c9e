// A press that comes too soon was meant for what stood there before: the second half of a double click, or a click on
// something that a panel has just covered. So a button that has come near a resting pointer, or changed under it, takes
// none for a moment. Whoever moves on to it has seen it, and waits no longer than a glance takes.
#pragma once

#include "Runtime/Math/Scalar.h"
#include "Runtime/Math/Vector2f.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

/// How long the user has been watching.
struct GUIWatch {
    float newButtonDelay = 0; ///< see GUI::SetNewButtonDelay
    double seconds = 0;

    bool IsOn() const { return newButtonDelay > 0; }
    /// A frame that hangs hardly counts: its picture came at its end.
    void BeginRepaint(double time) {
        constexpr double kLongestFrame = 0.1;
        seconds += std::min(time - m_LastTime, kLongestFrame);
        m_LastTime = time;
    }

private:
    double m_LastTime = 0;
};

/// Since when a button has been there, but for short absences. Its face is what it says and whether it is on.
class ButtonArrival {
public:
    void NoteRepaint(const GUIWatch& watch, int face, Vector2f pointer, bool isUnderPointer) {
        const bool wasThere = watch.seconds - std::exchange(m_SeenTime, watch.seconds) < watch.newButtonDelay;
        const bool hasChanged = std::exchange(m_Face, face) != face && isUnderPointer;
        if (!wasThere || hasChanged) {
            m_Pointer = pointer;
            m_Time = watch.seconds;
            m_ReadyTime = m_Time + watch.newButtonDelay;
        } else if (HasMovedOn(pointer))
            m_ReadyTime = m_Time + kGlance;
    }

    /// A hand that goes on clicking, and be it slowly, has to rest first; but not for ever.
    bool TakesPress(const GUIWatch& watch, int face, Vector2f pointer) {
        if (m_SeenTime != watch.seconds || m_Face != face) return false; // it hasn't been seen like this
        if (watch.seconds >= (HasMovedOn(pointer) ? m_Time + kGlance : m_ReadyTime)) return true;
        m_ReadyTime = std::min(watch.seconds + watch.newButtonDelay, m_Time + 2 * watch.newButtonDelay);
        return false;
    }

private:
    static constexpr double kGlance = 0.25; ///< who clicks sooner has aimed at something else

    bool HasMovedOn(Vector2f pointer) const {
        constexpr float kReach = 100; // of an unsteady hand
        return (pointer - m_Pointer).Length() > kReach;
    }

    int m_Face = 0;
    Vector2f m_Pointer; // where it rested when the button came, on the screen
    double m_SeenTime = -kInfinity, m_Time = 0, m_ReadyTime = 0;
};

} // namespace Nuvak
