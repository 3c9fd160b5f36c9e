// Which presses a button takes. Whoever has just clicked may go on with that, and means what stood there before: so the
// second half of a double click isn't for the question that its first half has brought. Whoever hasn't is answered as
// soon as he can have seen the button.
#pragma once

#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/Math/Scalar.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

/// Since when a control has been there, but for short absences. IDs go by order, so one that has jumped is another one.
class ControlArrival {
public:
    void NoteRepaint(double time, const Rectf& position) {
        constexpr double kShortAbsence = 0.25;
        const Vector2f lastMiddle = GetCorner(m_Position) + GetSize(m_Position) * 0.5f;
        m_Position = position;
        if (time - std::exchange(m_SeenTime, time) > kShortAbsence || !Contains(position, lastMiddle)) m_Time = time;
    }
    /// Now, when the last repaint didn't show it.
    double GetTime(double now) const { return m_SeenTime == now ? m_Time : now; }

private:
    Rectf m_Position;
    double m_SeenTime = -kInfinity, m_Time = -kInfinity;
};

/// A button as a press finds it.
struct PressTarget {
    int controlID = 0;
    int textHash = 0;         ///< with another one it is another button
    double arrivalTime = 0;   ///< see ControlArrival
    bool wasMissed = false;   ///< it doesn't lie where the last press fell
    bool isInvisible = false; ///< so nobody aims at it
};

class PressRule {
public:
    /// The longest time from press to press. With 0, each press counts.
    void SetDoubleClickTime(double seconds) { m_DoubleClickTime = seconds; }
    bool IsOn() const { return m_DoubleClickTime > 0; }

    /// For how long the user has been watching. A frame that hangs hardly counts: its picture came at its end.
    double GetTime() const { return m_Time; }
    void BeginRepaint(double realTime) {
        constexpr double kLongestFrame = 0.1;
        m_Time += std::min(realTime - std::exchange(m_RealTime, realTime), kLongestFrame);
    }

    /// Whether a button would take a press there.
    bool Takes(const PressTarget& target, Vector2f pointer) const {
        constexpr double kGlance = 0.25;
        if (!IsOn()) return true;
        if (!target.isInvisible && m_Time - target.arrivalTime < kGlance) return false;
        const bool isSame = target.controlID == m_Last.controlID && target.textHash == m_Last.textHash;
        const bool isNeighbour = target.wasMissed && target.arrivalTime <= m_TakenTime;
        return isSame || isNeighbour || !IsClickingOn(pointer);
    }
    bool TakePress(const PressTarget& target, Vector2f pointer) {
        const bool isTaken = Takes(target, pointer);
        m_HasRefused = !isTaken;
        if (isTaken && !target.isInvisible) {
            m_Last = target;
            m_LastPlace = pointer;
            m_TakenTime = m_PressTime = m_Time;
        } else if (IsClickingOn(pointer))
            m_PressTime = m_Time;
        return isTaken;
    }
    /// Whether it has just refused a press and would still do so. Who hasn't pressed again needn't know that it waits.
    bool IsRefusing(const PressTarget& target, Vector2f pointer) const {
        return m_HasRefused && !Takes(target, pointer);
    }
    /// Of the last press that a button took, on the screen.
    Vector2f GetLastPlace() const { return m_LastPlace; }

private:
    /// Whether a press there may go on with the last one. Impatience gets through in the end.
    bool IsClickingOn(Vector2f pointer) const {
        constexpr float kReach = 32; // of an unsteady hand
        return m_Time - m_PressTime < m_DoubleClickTime && m_Time - m_TakenTime < 2 * m_DoubleClickTime &&
               (pointer - m_LastPlace).Length() < kReach;
    }

    double m_DoubleClickTime = 0;
    double m_Time = 0, m_RealTime = 0;
    PressTarget m_Last; // that took a press
    Vector2f m_LastPlace;
    double m_TakenTime = -kInfinity;
    double m_PressTime = -kInfinity; // of the last press there, taken or not
    bool m_HasRefused = false;       // the last press
};

} // namespace Nuvak
