// How the bikes must feel, each point as a ride with the keys.

#include "Game/GameTexts.h"
#include "Tests/Game/RideFixture.h"

#include <ranges>

namespace {

constexpr float kBikeHeight = 55; ///< with its rider
constexpr float kLimbRadius = 2.5f;
constexpr float kKickerX = -1000;

/// The least and the greatest of the values that it has seen.
struct Span {
    float min = kInfinity, max = -kInfinity;

    void See(float value) {
        min = std::min(min, value);
        max = std::max(max, value);
    }
    float GetWidth() const { return max - min; }
};

class BikeFeel : public RideFixture, public testing::WithParamInterface<int> {
protected:
    void Start(const Outline& outline = Flat) { StartRide(outline, GetParam()); }

    /// Calls `watch` after each frame.
    void Watch(int frames, const std::function<void()>& watch) {
        RideUntil(
            [&] {
                watch();
                return false;
            },
            frames);
    }
    bool RideTo(float x) {
        return RideUntil([&] { return GameState::Crashed || GetBike().GetPosition().x > x; }) && !GameState::Crashed;
    }

    static Transform& GetPart(std::string_view name) { return Script::GetTransform(Script::Find(name)); }
    static float GetChestAngle() { return std::remainder(GetPart("Chest").GetLocalEulerAngles().z, 360.0f); }
    static ScriptArray<Ref<Rigidbody>> GetRiderParts() {
        return Script::GetComponentsInChildren<Rigidbody>(GetBody(GameTexts::kPelvis));
    }

    /// From the crash until just before the next bike comes.
    void ExpectToFallLikeABody() {
        ASSERT_TRUE(RideUntil([] { return GameState::Crashed; }, 90));
        std::vector<std::pair<Ref<Transform>, Vector3>> joints; // each part's origin is its joint
        for (Rigidbody* part : GetRiderParts() | std::views::drop(1))
            joints.emplace_back(Script::GetTransform(part), Script::GetTransform(part).GetLocalPosition());
        const float startHeight = GetBody(GameTexts::kPelvis).GetPosition().y;

        Span stretch, height;
        Watch(44, [&] {
            for (const auto& [part, place] : joints) stretch.See(Distance(part->GetLocalPosition(), place));
            for (Rigidbody* part : GetRiderParts()) height.See(part->GetPosition().y);
        });
        EXPECT_LT(stretch.max, kLimbRadius) << "a joint shows a gap";
        EXPECT_GT(height.min, 0);
        EXPECT_LT(height.max, startHeight + 3 * kBikeHeight);
        EXPECT_EQ(FindGameObject(GameTexts::kBike), nullptr);
        EXPECT_NE(FindGameObject(GameTexts::kWreck), nullptr);
    }
};

TEST_P(BikeFeel, FullThrottleLiftsTheFrontALittleAndReachesTheFlag) {
    Start();
    Hold({kKeyUp});
    Span pitch;
    int frames = 0;
    RideUntil([&] {
        pitch.See(GetPitch());
        ++frames;
        return GameState::Finished || GameState::Crashed;
    });
    EXPECT_GT(pitch.max, 4);
    EXPECT_LT(pitch.max, 25);
    EXPECT_NEAR(frames, 8.5 * 30, 15);

    RunFrames(120);
    EXPECT_FALSE(GameState::Crashed);
    EXPECT_LT(GetBike().GetVelocity().Length(), 1) << "it pulls up behind the flag";
}

TEST_P(BikeFeel, ATapOnLeanBackEndsInAWheelieThatComesDownByItself) {
    constexpr int kTap = 8;
    for (const int delay : {1, 10, 22}) {
        Start();
        Hold({kKeyUp});
        RunFrames(delay);
        Hold({kKeyUp, kKeyLeft});
        RunFrames(kTap);
        Hold({kKeyUp});
        EXPECT_TRUE(RideTo(-600)) << delay;
        EXPECT_LT(GetPitch(), 15) << delay;
    }
}

TEST_P(BikeFeel, ASlowMachineHasAsStrongABike) {
    const auto measure = [&](float framesPerSecond) {
        Start();
        Time::SetTimeScale(Time::GetTimeScale() * 30 / framesPerSecond); // as many fixed steps in a frame as there
        const float start = Time::GetTime();
        Hold({kKeyUp});
        EXPECT_TRUE(RideTo(0));
        const float time = Time::GetTime() - start;
        PutBike({0, 1000, 0});
        Hold({kKeyLeft});
        RunFrames(static_cast<int>(framesPerSecond / 2));
        return Vector2{time, GetPitch()};
    };
    const Vector2 usual = measure(30);
    const Vector2 slow = measure(20); // below that the game's time slows down
    EXPECT_NEAR(slow.x / usual.x, 1, 0.08f) << "the time for half a level";
    EXPECT_NEAR(slow.y / usual.y, 1, 0.08f) << "the turn of half a second's lean";
}

TEST_P(BikeFeel, ClimbsThirtyDegreesFromAStandstill) {
    const auto slope = [](float x) { return std::clamp(x + 1800, 0.0f, 1200.0f) * std::tan(DegreesToRadians(30)); };
    Start(slope);
    PutBike({-1600, slope(-1600) + 1, 0}, 30);
    Hold({kKeySpace});
    RunFrames(15);
    Hold({kKeyUp});
    EXPECT_TRUE(RideTo(-600));
}

TEST_P(BikeFeel, LeanShowsWithinThreeFramesAndTheRiderSitsStillWithout) {
    Start();
    for (const auto& [key, direction] : {std::pair<int, float>(kKeyLeft, 1), {'d', -1}}) {
        Span head;
        Watch(20, [&] { head.See(GetPart(GameTexts::kHead).GetPosition().x - GetBike().GetPosition().x); });
        EXPECT_LT(head.GetWidth(), 0.1f);

        const float upright = GetChestAngle();
        Hold({key});
        RunFrames(3);
        EXPECT_GT((GetChestAngle() - upright) * direction, 2);
        RunFrames(30);
        EXPECT_GT((GetChestAngle() - upright) * direction, 10);
        Hold({});
        RunFrames(60);
    }
    EXPECT_FALSE(GameState::Crashed) << "leaning alone doesn't tip it over";
}

TEST_P(BikeFeel, TheKickerIsJumpedWithTheThrottleAlone) {
    Start();
    PlaceModel("Things/Kicker", {kKickerX, 0, 0}, 50);
    Hold({kKeyUp});
    EXPECT_TRUE(RideTo(kKickerX + 1500));
    EXPECT_EQ(FindGameObject("Firework"), nullptr);
}

TEST_P(BikeFeel, OneJumpOffTheKickerIsEnoughForASomersault) {
    Start();
    PlaceModel("Things/Kicker", {kKickerX, 0, 0}, 50);
    Hold({kKeyUp});
    ASSERT_TRUE(RideTo(kKickerX + 70));
    Hold({kKeyLeft});
    ASSERT_TRUE(RideUntil([] { return GetPitch() < -90; }, 60));
    ASSERT_TRUE(RideUntil([] { return GetPitch() > -90; }, 60));
    Hold({});
    RunFrames(2);
    EXPECT_NE(FindGameObject("Firework"), nullptr);
    EXPECT_TRUE(RideTo(kKickerX + 1300));
    EXPECT_TRUE(RideUntil([] { return !FindGameObject("Firework"); }, 90));
}

TEST_P(BikeFeel, TheSpringsTakeALandingFromTwiceItsHeight) {
    Start();
    PutBike({0, 2 * kBikeHeight, 0});
    Span rear, front;
    Watch(60, [&] {
        rear.See(GetPart("Rear tyre").GetLocalPosition().y);
        front.See(GetPart("Fork").GetLocalPosition().y);
    });
    EXPECT_GT(rear.GetWidth(), 5);
    EXPECT_GT(front.GetWidth(), 5);
    Hold({kKeyUp});
    EXPECT_TRUE(RideTo(300));
}

TEST_P(BikeFeel, ALandingOnTheHeadIsACrash) {
    Start();
    PutBike({0, 2 * kBikeHeight, 0}, 180);
    ExpectToFallLikeABody();
}

TEST_P(BikeFeel, AWheelieHeldTooLongIsACrash) {
    Start();
    Hold({kKeyUp, kKeyLeft});
    ExpectToFallLikeABody();
}

TEST_P(BikeFeel, EscapeJumpsOffAtFullSpeed) {
    Start();
    Hold({kKeyUp});
    ASSERT_TRUE(RideTo(-1000));
    Hold({kKeyEscape});
    ExpectToFallLikeABody();
    EXPECT_GT(GetPart("Fingers").GetLocalRotation().z, -0.1f) << "the hands have opened";
}

TEST_P(BikeFeel, LeavingTheTrackEndsAsACrashDoes) {
    Start();
    Hold({kKeyDown});
    ASSERT_TRUE(RideUntil([] { return GameState::Crashed; }, 300));
    Hold({});
    EXPECT_TRUE(RideUntil([] { return GameState::IsRideLive() && !GameState::Crashed; }, 90));
}

TEST_P(BikeFeel, TheSameKeysGiveTheSameRide) {
    const auto ride = [&] {
        Start([](float x) { return 40 * std::cos(x / 140); });
        Hold({kKeyUp});
        int frames = 0;
        RideUntil([&] { return ++frames, GameState::Finished; });
        return std::pair(frames, GetBike().GetPosition());
    };
    const auto first = ride();
    EXPECT_TRUE(GameState::Finished);
    EXPECT_EQ(ride(), first);
}

INSTANTIATE_TEST_SUITE_P(, BikeFeel, testing::Range(0, GameState::kBikeCount),
                         [](const auto& bike) { return bike.param == 0 ? "Scrambler" : "Cruiser"; });

} // namespace
