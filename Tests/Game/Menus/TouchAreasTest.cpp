#include "Tests/Game/RideFixture.h"

using SteeringAreas = RideFixture;

TEST_F(SteeringAreas, ShowOnceAFingerSteersAndNotAfterAClick) {
    StartRide();
    const auto touch = [&](int frames) {
        Touch(kTouchBegan, 900, 400);
        RunFrames(frames);
        Touch(kTouchEnded, 900, 400);
        RunFrames(2);                      // the touch is gone in the second
        return GetPixel(792, 312) != 0xFF; // the corner of an area; all else is black here
    };
    for (const int frames : {1, 3, 8}) EXPECT_FALSE(touch(frames)) << frames;
    EXPECT_TRUE(touch(15));
    EXPECT_TRUE(touch(1)) << "They stay";
}
