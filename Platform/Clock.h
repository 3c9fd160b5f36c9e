// Every reading of time and every sleep of the program goes through here, so that a DrivenClock can stand in for the
// machine's clocks: a driven run neither waits nor differs from the one before.
#pragma once

namespace Nuvak {

/// Seconds since the first call, from a clock that never jumps. Any thread may ask.
double MonotonicSeconds();

/// Likewise, but it goes on while the machine sleeps, and in a driven run: other machines live by such a clock.
double SleeplessSeconds();

/// Seconds since 1970 (UTC).
double CalendarSeconds();

/// Sleeps. On a driven clock the main thread doesn't: the sleep moves the clock instead. Other threads always sleep,
/// since nobody drives them.
void SleepSeconds(double seconds);

/// While it lives, time starts at 0, on a fixed date, and moves only by Advance and the main thread's sleeping.
/// There is at most one.
class DrivenClock {
public:
    DrivenClock();
    ~DrivenClock();
    DrivenClock(const DrivenClock&) = delete;
    DrivenClock& operator=(const DrivenClock&) = delete;

    void Advance(double seconds);
};

/// True while a DrivenClock lives: an automatic run, which the user's doings must not disturb.
bool ClockIsDriven();

} // namespace Nuvak
