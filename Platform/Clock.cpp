#include "Platform/Clock.h"

#include "Runtime/Utilities/Thread.h"

#include <atomic>
#include <cassert>
#include <chrono>
#include <ctime>
#include <thread>

namespace Nuvak {

namespace {

constexpr double kDrivenCalendarStart = 1325376000; // 1 January 2012

constinit std::atomic<bool> s_Driven = false;
constinit std::atomic<double> s_DrivenSeconds = 0;

} // namespace

double MonotonicSeconds() {
    if (s_Driven) return s_DrivenSeconds;
    static const auto start = std::chrono::steady_clock::now();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double SleeplessSeconds() {
    const auto read = [] {
        timespec time;
        clock_gettime(CLOCK_BOOTTIME, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    };
    static const double start = read();
    return read() - start;
}

double CalendarSeconds() {
    if (s_Driven) return kDrivenCalendarStart + s_DrivenSeconds;
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

void SleepSeconds(double seconds) {
    if (!(seconds > 0)) return;
    if (s_Driven && CurrentThreadIsMainThread())
        s_DrivenSeconds += seconds;
    else
        std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
}

DrivenClock::DrivenClock() {
    assert(!s_Driven);
    s_DrivenSeconds = 0;
    s_Driven = true;
}

DrivenClock::~DrivenClock() { s_Driven = false; }

void DrivenClock::Advance(double seconds) { s_DrivenSeconds += seconds; }

bool ClockIsDriven() { return s_Driven; }

} // namespace Nuvak
