#pragma once

#include <array>
#include <chrono>
#include <utility>

namespace Nuvak {

/// Adds up where the main thread's time goes in the frames that run while it lives. One at a time.
class FrameProfile {
public:
    enum Work { kScripts, kPhysics, kAnimation, kParticles, kSound, kGUI, kDrawing, kOther, kWorkCount };
    static constexpr std::array<const char*, kWorkCount> kNames = {"scripts", "physics", "animation", "particles",
                                                                   "sound",   "GUI",     "drawing",   "other"};

    FrameProfile() { s_Current = this; }
    ~FrameProfile() { s_Current = nullptr; }
    FrameProfile(const FrameProfile&) = delete;
    FrameProfile& operator=(const FrameProfile&) = delete;

    /// What follows is this kind of work, until the next call.
    static void Begin(Work work) {
        if (s_Current) s_Current->Switch(work);
    }

    double GetMilliseconds(Work work) const { return m_Spent[work].count(); }

private:
    using Clock = std::chrono::steady_clock; // the real one, also in a driven run

    void Switch(Work next) {
        const Clock::time_point now = Clock::now();
        m_Spent[std::exchange(m_Work, next)] += now - std::exchange(m_Since, now);
    }

    static inline FrameProfile* s_Current = nullptr;
    std::array<std::chrono::duration<double, std::milli>, kWorkCount> m_Spent = {};
    Work m_Work = kOther;
    Clock::time_point m_Since = Clock::now();
};

} // namespace Nuvak
