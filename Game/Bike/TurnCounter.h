#pragma once

/// Tells when a bike in the air has turned over: it has then passed a quarter, a half and three quarters of a turn, in
/// this order and in one direction.
class TurnCounter {
public:
    /// Once a fixed step, with the bike's angle from 0 to 360 and its spin, both counter-clockwise. True for the step
    /// that completes a turn.
    bool Step(float roll, float spin, bool isInTheAir);

private:
    float m_PreviousRoll = 0;
    int m_MarksPassed = 0;
    bool m_IsClockwise = false;
};
