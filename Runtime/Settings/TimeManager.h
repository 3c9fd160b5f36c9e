// The game's clock. Frame time follows the machine's clock, scaled, and never leaps: a slow frame counts for at most
// the longest allowed step, and the first one of a level for even less. Fixed time follows frame time in whole steps
// and never runs ahead of it. While a fixed step runs, everybody who asks for the time gets that of the step.
#pragma once

#include "Runtime/BaseClasses/GameManager.h"

namespace Nuvak {

class TimeManager : public GlobalGameManager {
    DECLARE_CLASS(TimeManager, GlobalGameManager)
public:
    TimeManager();

    void CheckConsistency() override;

    /// Starts the game's time at 0. It stands still in the frame after that.
    void ResetTime();
    /// The next frame lasts 0.02 seconds, scaled, however long the game was away.
    void MarkResumed() { m_IsResumed = true; }
    void SetLevelLoadTime() { m_LevelLoadTime = m_Frame.time; }

    /// Waits until the frame that runs has lasted long enough, and begins the next one. 0 doesn't wait.
    void WaitForTargetFrameRate(int framesPerSecond);
    /// Moves time on, once a frame.
    void Update();
    /// True when a fixed step is due; the time is that of the step until the next call. Ask until it is false.
    bool StepFixedCycle();
    bool IsInFixedStep() const { return m_IsInFixedStep; }

    /// Seconds of the game, constant within a frame and within a fixed step.
    double GetTime() const { return m_Active.time; }
    float GetDeltaTime() const { return m_Active.deltaTime; }
    float GetInverseDeltaTime() const { return m_Active.inverseDeltaTime; }
    float GetSmoothDeltaTime() const { return m_Active.smoothDeltaTime; }
    double GetTimeSinceLevelLoad() const { return m_Active.time - m_LevelLoadTime; }

    /// Those of the frame and of the last fixed step, whichever of them runs.
    double GetFrameTime() const { return m_Frame.time; }
    double GetFixedTime() const { return m_Fixed.time; }

    float GetFixedDeltaTime() const { return m_Fixed.deltaTime; }
    void SetFixedDeltaTime(float seconds);
    float GetMaximumDeltaTime() const { return m_MaximumDeltaTime; }
    void SetMaximumDeltaTime(float seconds);
    float GetTimeScale() const { return m_TimeScale; }
    /// From -100 to 100. Any other is an error, and nothing changes.
    void SetTimeScale(float scale);

    /// Frames since ResetTime.
    int GetFrameCount() const { return m_FrameCount; }
    /// Seconds of the machine's clock since ResetTime.
    double GetRealtimeSinceStartup() const;

private:
    struct Clock {
        double time = 0;
        float deltaTime = 0.02f;
        float smoothDeltaTime = 0;
        float inverseDeltaTime = 50;
    };

    void SetTime(double time);

    Clock m_Fixed = {.smoothDeltaTime = 0.02f};
    Clock m_Frame;
    Clock m_Active; // the one of the two that readers see
    bool m_IsFirstFrame = true;
    bool m_IsResumed = true;
    bool m_IsFirstFixedStep = true; // the first step after ResetTime runs at time 0, even when no time has passed
    bool m_IsInFixedStep = false;
    int m_FrameCount = 0;
    double m_LastRealtime = 0; // of the machine's clock, when the frame time was last set
    double m_RealtimeStart = 0;
    double m_LevelLoadTime = 0;
    double m_LastFrameStart = 0;
    float m_TimeScale = 1;
    float m_MaximumDeltaTime = 1.0f / 3;
};

inline TimeManager& GetTimeManager() { return *GetManager<TimeManager>(); }

} // namespace Nuvak
