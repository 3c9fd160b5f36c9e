#include "Runtime/Settings/TimeManager.h"

#include "Platform/Clock.h"

#include <gtest/gtest.h>

using namespace Nuvak;

namespace {

struct TimeManagerTest : testing::Test {
    void RunFrame(double seconds) {
        clock.Advance(seconds);
        time.Update();
    }
    int CountFixedSteps() {
        int steps = 0;
        while (time.StepFixedCycle()) ++steps;
        return steps;
    }

    DrivenClock clock;
    TimeManager time;
};

} // namespace

TEST_F(TimeManagerTest, StartsAtZeroAndFollowsTheClockFromTheThirdFrameOn) {
    RunFrame(5);
    EXPECT_EQ(time.GetTime(), 0);
    EXPECT_EQ(CountFixedSteps(), 1);
    EXPECT_EQ(time.GetFixedTime(), 0);
    RunFrame(5);
    EXPECT_FLOAT_EQ(float(time.GetTime()), 0.02f);
    RunFrame(0.05);
    EXPECT_FLOAT_EQ(float(time.GetTime()), 0.07f);
    EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.05f);
    EXPECT_EQ(time.GetFrameCount(), 3);
    EXPECT_DOUBLE_EQ(time.GetRealtimeSinceStartup(), 10.05);
}

TEST_F(TimeManagerTest, ScalesTimeAndNeverLeaps) {
    struct Case {
        float scale;
        double elapsed;
        double expected;
    };
    for (const auto& [scale, elapsed, expected] : {
             Case{1, 0.1, 0.1}, Case{6, 0.1, 0.6}, Case{6, 2, 2}, // a third of a second, six times
             Case{0, 0.1, 0},                                     // stands still
             Case{6, 0, 0.00001},                                 // but always moves when the clock doesn't
         }) {
        time.ResetTime();
        time.SetTimeScale(1);
        RunFrame(0);
        RunFrame(0);
        time.SetTimeScale(scale);
        const double before = time.GetTime();
        RunFrame(elapsed);
        EXPECT_NEAR(time.GetTime() - before, expected, 1e-7) << "scale " << scale << ", " << elapsed << " s";
    }
}

TEST_F(TimeManagerTest, ForgetsHowLongTheGameWasAway) {
    RunFrame(0);
    RunFrame(0);
    time.SetTimeScale(6);
    time.MarkResumed();
    RunFrame(3600);
    EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.12f);
    RunFrame(0.01);
    EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.06f);
}

TEST_F(TimeManagerTest, ALevelBeginsWithoutALeap) {
    RunFrame(0);
    RunFrame(0);
    for (const auto& [elapsed, expected] : {std::pair(0.3, 0.05f), std::pair(1.0 / 30, 1.0f / 30)}) {
        time.SetLevelLoadTime();
        RunFrame(elapsed);
        EXPECT_FLOAT_EQ(time.GetDeltaTime(), expected);
        RunFrame(0.3);
        EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.3f);
    }
}

TEST_F(TimeManagerTest, FixedTimeFollowsInWholeSteps) {
    RunFrame(0);
    CountFixedSteps();
    RunFrame(0);
    EXPECT_EQ(CountFixedSteps(), 1);
    RunFrame(0.05);
    EXPECT_TRUE(time.StepFixedCycle());
    EXPECT_TRUE(time.IsInFixedStep());
    EXPECT_FLOAT_EQ(float(time.GetTime()), 0.04f);
    EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.02f);
    EXPECT_EQ(CountFixedSteps(), 1);
    EXPECT_FLOAT_EQ(time.GetDeltaTime(), 0.05f);
    RunFrame(0.011);
    EXPECT_EQ(CountFixedSteps(), 1) << "The rest of the last frame was lost";
}

TEST_F(TimeManagerTest, KeepsSettingsInTheirRanges) {
    time.SetFixedDeltaTime(0);
    EXPECT_EQ(time.GetFixedDeltaTime(), 0.0001f);
    time.SetFixedDeltaTime(20);
    EXPECT_EQ(time.GetFixedDeltaTime(), 10);
    EXPECT_EQ(time.GetMaximumDeltaTime(), 10);
    for (const float scale : {std::numeric_limits<float>::infinity(), std::nanf("")}) time.SetTimeScale(scale);
    EXPECT_EQ(time.GetTimeScale(), 1);
}

TEST_F(TimeManagerTest, FramesKeepTheirRateHoweverLongTheyTake) {
    time.WaitForTargetFrameRate(30);
    const double start = MonotonicSeconds();
    for (int frame = 0; frame < 30; ++frame) {
        clock.Advance(frame % 2 ? 0.02 : 0.001);
        time.WaitForTargetFrameRate(30);
    }
    EXPECT_NEAR(MonotonicSeconds() - start, 1, 0.004);
    time.WaitForTargetFrameRate(0);
    EXPECT_NEAR(MonotonicSeconds() - start, 1, 0.004);
}
