#pragma once

#include "Game/GameState.h"

/// The real seconds of a ride: from when it is live until the flag.
class RideClock {
public:
    float GetElapsed() const { return m_Elapsed; }

    /// Once a frame.
    void Update() {
        if (!GameState::IsRideLive()) {
            *this = {};
            return;
        }
        if (GameState::Finished || GameState::IsReplayShown()) return;
        if (std::exchange(m_IsRunning, true)) m_Elapsed += Time::GetDeltaTime() / Time::GetTimeScale();
    }

private:
    bool m_IsRunning = false;
    float m_Elapsed = 0;
};
