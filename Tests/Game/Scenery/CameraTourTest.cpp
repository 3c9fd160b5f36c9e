#include "Tests/PlayerFixture.h"

class CameraTourTest : public PlayerFixture {
protected:
    /// It rests for 30 frames, and takes 120 for the way out and as many back.
    CameraTourTest() {
        StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects:
  - Camera: {components: [CameraTour: {Path: [[400, 0, 0]], Speed: 100, RestTime: 1, Lag: 0.1}]}
)");
    }

    float GetXAfter(int frames) {
        RunFrames(frames);
        return FindGameObject("Camera")->GetComponent<Transform>()->GetPosition().x;
    }
};

TEST_F(CameraTourTest, RestsAndFliesThereAndBackAgainAndAgain) {
    for (int tour = 0; tour < 2; ++tour) {
        EXPECT_NEAR(GetXAfter(25), 0, 1);
        EXPECT_NEAR(GetXAfter(65), 200, 20);
        EXPECT_NEAR(GetXAfter(60), 400, 20);
        EXPECT_NEAR(GetXAfter(120), 0, 20);
    }
}

TEST_F(CameraTourTest, ComesHomeAtATouchAndStaysWhileItLasts) {
    EXPECT_GT(GetXAfter(120), 250);
    Touch(kTouchBegan, 10, 10);
    EXPECT_NEAR(GetXAfter(20), 0, 1);
    EXPECT_NEAR(GetXAfter(100), 0, 1);
}
