#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Animation/AnimationFixture.h"

#include <random>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class AnimationEvents : public AnimationFixture {
protected:
    static constexpr std::array<std::pair<double, const char*>, 4> kEvents = {
        {{0, "start"}, {0.25, "early"}, {0.75, "late"}, {1, "end"}}};

    void SetUp() override {
        std::string clip =
            "wrap: Loop\ncurves: {.: {position: {between: Linear, 0: [0, 0, 0], 1: [1, 0, 0]}}}\nevents:";
        for (const auto& [time, name] : kEvents)
            clip += "\n  - {time: " + std::to_string(time) + ", call: OnEvent, text: " + name + "}";
        StartFigure({{"Run", clip}});
    }

    /// What a clock that ticks in tiny slices passes.
    static std::vector<std::string> Creep(WrapMode mode, double from, double to) {
        constexpr int kSlices = 1024; // to a second, so that each event has a slice of its own
        std::vector<std::string> heard;
        const int step = to > from ? 1 : -1;
        for (long slice = std::lround(from * kSlices); (to * kSlices - slice) * step >= 0; slice += step) {
            const double time = static_cast<double>(slice) / kSlices;
            const double place = mode == WrapMode::Loop       ? Repeat(time, 1.0)
                                 : mode == WrapMode::PingPong ? PingPong(time, 1.0)
                                                              : time;
            if (mode == WrapMode::Loop && place == 0)
                heard.insert(heard.end(), {step > 0 ? "end" : "start", step > 0 ? "start" : "end"});
            else
                for (const auto& [eventTime, name] : kEvents)
                    if (eventTime == place) heard.push_back(name);
        }
        return heard;
    }
};

} // namespace

TEST_F(AnimationEvents, ComeInTheOrderOfASlowClock) {
    std::minstd_rand random(1);
    for (const WrapMode mode : {WrapMode::Loop, WrapMode::PingPong, WrapMode::ClampForever})
        for (const float speed : {1.0f, -1.0f, 3.0f, -0.5f})
            for (const int longestFrame : {3, 40, 400}) { // in 64ths of a second
                SCOPED_TRACE(testing::Message() << static_cast<int>(mode) << ", " << speed << ", " << longestFrame);
                AnimationState& state = Restart("Run");
                state.SetWrapMode(mode);
                state.SetSpeed(speed);
                state.SetTime(0.5f);
                for (int frame = 0; frame < 50; ++frame) Advance(static_cast<double>(random() % longestFrame) / 64);
                Advance(1.0 / 512); // off the seams
                EXPECT_EQ(GetListener().Heard, Creep(mode, 0.5, state.GetTime()));
            }
}

TEST_F(AnimationEvents, AHandlerChangesTheCourse) {
    const auto runWith = [&](auto react) {
        AnimationState& state = Restart("Run");
        state.SetSpeed(1);
        GetListener().React = [=](const AnimationEvent& event) {
            if (event.data == "late") react(*event.m_StateSender);
        };
        Advance(1.5);
        EXPECT_THAT(std::exchange(GetListener().Heard, {}), ElementsAre("start", "early", "late"));
        return &state;
    };

    EXPECT_EQ(runWith([](AnimationState& state) { state.SetTime(0.5f); })->GetTime(), 0.5f);

    EXPECT_EQ(runWith([](AnimationState& state) { state.SetSpeed(-1); })->GetTime(), 0.75f);
    EXPECT_EQ(GetX(), 0.75f);
    Advance(0.6);
    EXPECT_THAT(GetListener().Heard, ElementsAre("early"));

    AnimationState* halted = runWith([](AnimationState& state) { state.SetSpeed(0); });
    Advance(5);
    halted->SetSpeed(1);
    Advance(0.3);
    EXPECT_THAT(GetListener().Heard, ElementsAre("end", "start"));
}

TEST_F(AnimationEvents, AJumpPassesOverThemAndAnEndlessFrameEnds) {
    AnimationState& state = Restart("Run");
    state.SetWrapMode(WrapMode::ClampForever);
    state.SetTime(3);
    Advance(1);
    EXPECT_THAT(GetListener().Heard, IsEmpty());

    state.SetWrapMode(WrapMode::Loop);
    for (const float speed : {1e6f, -1e30f, kInfinity, NAN}) {
        state.SetSpeed(speed);
        Advance(1);
        EXPECT_LT(std::exchange(GetListener().Heard, {}).size(), 500u);
        EXPECT_TRUE(std::isfinite(GetX()));
    }
}

TEST_F(AnimationEvents, OnlyTheLastLoopOfARestIsHeard) {
    Restart("Run").SetTime(0.5f);
    GetAnimation().SetEnabled(false);
    GetAnimation().SetEnabled(true);
    Advance(60);
    EXPECT_THAT(GetListener().Heard, ElementsAre("late", "end", "start", "early"));
}

TEST_F(AnimationEvents, HandlersMayDestroyWhatPlays) {
    const std::function<void()> deeds[] = {
        [] { Script::DestroyImmediate(GetAnimation()); },
        [] { Script::DestroyImmediate(FindGameObject("Figure")); },
        [] { Script::DestroyImmediate(GetListener()); },
        [] { Object::UnloadObject(GetAnimation().GetState("Run")->GetClip()); },
        [] { GetAnimation().GetState("Run")->GetClip()->SetCurves({}); },
        [] { FindGameObject("Figure")->Deactivate(kDeactivateByCode); },
        [] { GetAnimation().Play(*GetAnimation().GetState("Run"), PlayMode::Queued); },
    };
    for (const auto& deed : deeds) {
        EnterLevel();
        Restart("Run").SetSpeed(5);
        bool isDone = false;
        GetListener().React = [&](const AnimationEvent& event) {
            if (event.data == "late" && !std::exchange(isDone, true)) deed();
        };
        RunFrames(15);
        EXPECT_TRUE(isDone);
    }
}

TEST_F(AnimationEvents, TheParameterChoosesTheValue) {
    AnimationState& state = Restart("Run");
    std::vector<AnimationEvent> events;
    for (const char* method : {"OnText", "OnInt", "OnFloat", "OnMode", "OnObject", "OnDouble", "OnNothing"})
        events.push_back({0.5f, method, "hello", &Find<Transform>("Figure"), 1.5f, 4});
    events.push_back({0.6f, "OnObject", "", state.GetClip()});
    state.GetClip()->SetEvents(events);
    GetListener().SetEnabled(false);

    const ReportedMessages reported;
    Advance(0.7);
    EXPECT_THAT(GetListener().Heard, ElementsAre("hello", "4", "1.500000", "StopAll", "transform", "null"));
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("Failed to call AnimationEvent OnDouble of class Listener.")));
}
