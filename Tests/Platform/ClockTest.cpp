#include "Platform/Clock.h"

#include <gtest/gtest.h>

using namespace Nuvak;

TEST(Clock, RunsByItselfUnlessDriven) {
    const double start = MonotonicSeconds();
    SleepSeconds(0.002);
    EXPECT_GE(MonotonicSeconds(), start + 0.002);
    EXPECT_GT(CalendarSeconds(), 1.7e9);
}

TEST(Clock, DrivenRunNeitherWaitsNorDiffers) {
    for (int run = 0; run < 2; ++run) {
        DrivenClock clock;
        EXPECT_EQ(MonotonicSeconds(), 0);
        const double date = CalendarSeconds();
        clock.Advance(0.5);
        SleepSeconds(3600);
        EXPECT_EQ(MonotonicSeconds(), 3600.5);
        EXPECT_EQ(CalendarSeconds(), date + 3600.5);
        EXPECT_EQ(date, 1325376000);
    }
    EXPECT_LT(MonotonicSeconds(), 3600);
}
