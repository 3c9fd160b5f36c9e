// A press that comes too soon was meant for what stood there before: the second half of a double click, or a click on
// something that a panel has just covered. So a button that has come near a resting pointer, or changed under it, takes
// none for a moment. Whoever moves on to it has seen it, and isn't kept waiting.
#pragma once

#include "Runtime/Math/Vector2f.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

/// What the user has had time to see.
struct GUIWatch {
    float newButtonDelay = 0; ///< see GUI::SetNewButtonDelay
    int repaint = 0;
    double seconds = 0;

    bool IsOn() const { return newButtonDelay > 0; }
    /// A frame that hangs hardly counts: its picture came at its end.
    void BeginRepaint(double time) {
        constexpr double kLongestFrame = 0.1;
        ++repaint;
        seconds += std::min(time - m_LastTime, kLongestFrame);
        m_LastTime = time;
    }

private:
    double m_LastTime = 0;
};

/// Since when a button has been there. Its face is what it says and whether it is on.
class ButtonArrival {
public:
    void NoteRepaint(const GUIWatch& watch, int face, Vector2f pointer, bool isUnderPointer) {
        const bool wasThere = std::exchange(m_Repaint, watch.repaint) >= watch.repaint - 1;
        const bool hasChanged = std::exchange(m_Face, face) != face && isUnderPointer;
        if (wasThere && !hasChanged) {
            if (HasMovedOn(pointer)) m_ReadyTime = 0;
            return;
        }
        m_Pointer = pointer;
        m_Time = watch.seconds;
        m_ReadyTime = m_Time + watch.newButtonDelay;
    }

    /// A hand that goes on clicking, and be it slowly, has to rest first; but not for ever.
    bool TakesPress(const GUIWatch& watch, int face, Vector2f pointer) {
        if (m_Repaint != watch.repaint || m_Face != face) return false; // it has never been seen like this
        if (watch.seconds >= m_ReadyTime || HasMovedOn(pointer)) return true;
        m_ReadyTime = std::min(watch.seconds + watch.newButtonDelay, m_Time + 2 * watch.newButtonDelay);
        return false;
    }

private:
    bool HasMovedOn(Vector2f pointer) const {
        constexpr float kReach = 100; // of an unsteady hand
        return (pointer - m_Pointer).Length() > kReach;
    }

    int m_Repaint = -2, m_Face = 0; // the last repaint that it was in
    Vector2f m_Pointer;             // where it rested then, on the screen
    double m_Time = 0, m_ReadyTime = 0;
};

} // namespace Nuvak
