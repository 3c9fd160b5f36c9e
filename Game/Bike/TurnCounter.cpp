#include "Game/Bike/TurnCounter.h"

#include <utility>

constexpr float kFullTurn = 360, kQuarterTurn = 90;
constexpr int kMarksOfATurn = 3;

bool TurnCounter::Step(float roll, float spin, bool isInTheAir) {
    const float change = roll - std::exchange(m_PreviousRoll, roll);
    if (!isInTheAir) m_MarksPassed = 0;
    if (!isInTheAir || change * spin <= 0) return false;

    const bool isClockwise = spin < 0;
    if (m_MarksPassed > 0 && isClockwise != m_IsClockwise) return false;
    const float turned = isClockwise ? kFullTurn - roll : roll;
    if (static_cast<int>(turned / kQuarterTurn) != m_MarksPassed + 1) return false;

    m_IsClockwise = isClockwise;
    m_MarksPassed = (m_MarksPassed + 1) % kMarksOfATurn;
    return m_MarksPassed == 0;
}
