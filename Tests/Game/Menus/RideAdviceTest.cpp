#include "Game/Menus/RideOverlay.h"
#include "Tests/Game/Objects/ThingsFixture.h"

#include <gmock/gmock.h>

using Advice = ThingsFixture;

TEST_F(Advice, ComesWhenARideLeadsNowhereAndGoesWithTheNextBike) {
    const auto getAdvice = [] { return Script::GetComponent<RideOverlay>(LevelSession::Get())->GetAdvice(); };
    const struct {
        std::vector<Thing> things;
        int key, framesHeld;
        const char* advice;
    } rides[] = {
        {{{"Spikes", {kStart + 100, 0, 0}, true}}, kKeyUp, 60, "Flat tyre"},
        {{}, kKeyDown, 90, "Wrong way"},
        {{}, kKeyUp, 5, "Stuck"},
    };
    for (const auto& ride : rides) {
        SCOPED_TRACE(ride.advice);
        LoadLevel(ride.things);
        WaitUntilLive();
        Hold({ride.key});
        int frame = 0;
        EXPECT_TRUE(RideUntil([&] {
            if (++frame == ride.framesHeld) Hold({kKeySpace});
            return !getAdvice().empty() || GameState::Crashed;
        }));
        EXPECT_THAT(getAdvice(), testing::StartsWith(ride.advice));
        Hold({'r'});
        RunFrames();
        EXPECT_EQ(getAdvice(), "");
    }
    EXPECT_FALSE(RideUntil([&] { return !getAdvice().empty(); }, 200)) << "Whoever hasn't set off isn't stuck";
    Hold({kKeyUp});
    EXPECT_TRUE(RideUntil([&] { return !getAdvice().empty() || GameState::Finished; }));
    EXPECT_TRUE(GameState::Finished);
}

TEST_F(Advice, GoesWhenHeRidesOnFromFurtherBack) {
    const auto getAdvice = [] { return Script::GetComponent<RideOverlay>(LevelSession::Get())->GetAdvice(); };
    LoadLevel({});
    WaitUntilLive();
    PutBike({1000, 0, 0});
    Hold({kKeyUp});
    RunFrames(5);
    Hold({kKeySpace});
    ASSERT_TRUE(RideUntil([&] { return !getAdvice().empty(); }));
    PutBike({-500, 0, 0});
    Hold({kKeyUp});
    EXPECT_TRUE(RideUntil([&] { return getAdvice().empty(); }));
    EXPECT_LT(GetBike().GetPosition().x, 0);
}
