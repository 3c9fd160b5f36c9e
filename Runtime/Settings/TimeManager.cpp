#include "Runtime/Settings/TimeManager.h"

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

constexpr float kResumedDeltaTime = 0.02f;
constexpr double kSmallestDeltaTime = 1e-5f;
/// Much of a level's first frame goes into making ready what is drawn, and nobody has seen it yet.
constexpr float kLongestFirstFrame = 0.05f;

float SafeReciprocal(float x) { return x > 0.00001f ? 1 / x : 1; }

/// A frame runs the fixed steps of all the time that it lasts, and would never end with a larger one.
bool IsTimeScale(float scale) { return std::abs(scale) <= 100; }

} // namespace

TimeManager::TimeManager() { ResetTime(); }

void TimeManager::CheckConsistency() {
    Super::CheckConsistency();
    SetFixedDeltaTime(std::isnan(m_Fixed.deltaTime) ? Clock().deltaTime : m_Fixed.deltaTime);
    if (!IsTimeScale(m_TimeScale)) m_TimeScale = 1;
}

void TimeManager::SetFixedDeltaTime(float seconds) {
    m_Fixed.deltaTime = std::clamp(seconds, 0.0001f, 10.0f);
    m_Fixed.smoothDeltaTime = m_Fixed.deltaTime;
    m_Fixed.inverseDeltaTime = 1 / m_Fixed.deltaTime;
    SetMaximumDeltaTime(m_MaximumDeltaTime);
}

void TimeManager::SetMaximumDeltaTime(float seconds) { m_MaximumDeltaTime = std::max(m_Fixed.deltaTime, seconds); }

void TimeManager::SetTimeScale(float scale) {
    if (!IsTimeScale(scale)) return ReportMessage("The time scale must be a number from -100 to 100");
    m_TimeScale = scale;
}

void TimeManager::ResetTime() {
    m_Frame = {};
    m_Fixed.time = 0;
    m_Active = m_Frame;
    m_IsFirstFrame = m_IsResumed = m_IsFirstFixedStep = true;
    m_FrameCount = 0;
    m_LevelLoadTime = 0;
    m_LastRealtime = m_RealtimeStart = MonotonicSeconds();
}

void TimeManager::SetTime(double time) {
    m_Frame.deltaTime = time == 0 ? kResumedDeltaTime : static_cast<float>(time - m_Frame.time);
    m_Frame.inverseDeltaTime = SafeReciprocal(m_Frame.deltaTime);
    m_Frame.smoothDeltaTime =
        m_Frame.smoothDeltaTime == 0 ? m_Frame.deltaTime : m_Frame.smoothDeltaTime * 0.8f + m_Frame.deltaTime * 0.2f;
    m_Frame.time = time;
    m_Active = m_Frame;
}

void TimeManager::Update() {
    ++m_FrameCount;
    if (m_IsFirstFrame) {
        m_IsFirstFrame = false;
        return;
    }

    const double now = MonotonicSeconds();
    const double elapsed = now - m_LastRealtime;
    m_LastRealtime = now;
    if (m_IsResumed) {
        m_IsResumed = false;
        SetTime(m_Frame.time + m_TimeScale * kResumedDeltaTime);
    } else if (elapsed < kSmallestDeltaTime) {
        SetTime(m_Frame.time + kSmallestDeltaTime);
    } else {
        const bool isLevelNew = m_Frame.time == m_LevelLoadTime;
        const float longest = isLevelNew ? std::min(kLongestFirstFrame, m_MaximumDeltaTime) : m_MaximumDeltaTime;
        SetTime(m_Frame.time + m_TimeScale * std::min<double>(elapsed, longest));
    }
}

bool TimeManager::StepFixedCycle() {
    const double next = m_Fixed.time + m_Fixed.deltaTime;
    m_IsInFixedStep = m_IsFirstFixedStep || next <= m_Frame.time;
    if (m_IsInFixedStep && !m_IsFirstFixedStep) m_Fixed.time = next;
    m_IsFirstFixedStep = false;
    m_Active = m_IsInFixedStep ? m_Fixed : m_Frame;
    return m_IsInFixedStep;
}

void TimeManager::WaitForTargetFrameRate(int framesPerSecond) {
    const double now = MonotonicSeconds();
    const double frame = framesPerSecond > 0 ? 1.0 / framesPerSecond - 0.0001 : 0;
    if (now - m_LastFrameStart >= frame) {
        m_LastFrameStart = now;
        return;
    }
    // The next frame begins when it should, not when the sleep ends, so that the schedule doesn't drift.
    m_LastFrameStart += frame;
    SleepSeconds(m_LastFrameStart - now);
}

double TimeManager::GetRealtimeSinceStartup() const { return MonotonicSeconds() - m_RealtimeStart; }

template <class TransferFunction> void TimeManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Fixed.deltaTime, "Fixed Timestep");
    transfer.Transfer(m_MaximumDeltaTime, "Maximum Allowed Timestep");
    transfer.Transfer(m_TimeScale, "m_TimeScale");
}

IMPLEMENT_CLASS(TimeManager)

} // namespace Nuvak
