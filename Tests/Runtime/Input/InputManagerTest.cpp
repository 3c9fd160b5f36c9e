#include "Runtime/Input/InputManager.h"

#include <gtest/gtest.h>

using namespace Nuvak;

namespace {

struct InputManagerTest : testing::Test {
    /// Runs frames of a tenth of a second.
    void RunFrames(int count) {
        for (int i = 0; i < count; ++i) {
            input.ProcessInput(0.1f);
            input.EndFrame();
        }
    }

    InputManager input;
};

} // namespace

TEST_F(InputManagerTest, KeysGoDownAndUpForOneFrame) {
    input.SetKeyState('a', true);
    EXPECT_TRUE(input.IsKeyHeld('a') && input.GetKeyDown('a') && input.AnyKeyDown());
    input.EndFrame();
    input.SetKeyState('a', true); // a held key repeats
    EXPECT_TRUE(input.IsKeyHeld('a') && !input.GetKeyDown('a') && !input.AnyKeyDown());
    input.SetKeyState('a', false);
    EXPECT_TRUE(!input.IsKeyHeld('a') && input.GetKeyUp('a'));
    input.EndFrame();
    EXPECT_FALSE(input.GetKeyUp('a'));

    input.SetKeyState('b', true);
    input.SetKeyState('b', false);
    EXPECT_TRUE(input.IsKeyHeld('b')) << "A key shorter than a frame was missed";
}

TEST_F(InputManagerTest, CodesOfNoKeyAreNeverPressed) {
    for (const int keyCode : {-1, 0, 530, 1000000}) {
        input.SetKeyState(keyCode, true);
        EXPECT_FALSE(input.IsKeyHeld(keyCode) || input.GetKeyDown(keyCode) || input.GetKeyUp(keyCode)) << keyCode;
    }
}

TEST_F(InputManagerTest, KeysPushAxes) {
    input.SetKeyState(kKeyRight, true);
    RunFrames(1);
    EXPECT_FLOAT_EQ(input.GetAxis("Horizontal"), 0.3f);
    RunFrames(5);
    EXPECT_EQ(input.GetAxis("Horizontal"), 1);

    input.SetKeyState(kKeyLeft, true);
    RunFrames(1);
    EXPECT_EQ(input.GetAxis("Horizontal"), 1) << "Both keys together hold the axis";
    input.SetKeyState(kKeyRight, false);
    RunFrames(1);
    EXPECT_EQ(input.GetAxis("Horizontal"), 0) << "A press against the axis starts from 0";
    RunFrames(1);
    EXPECT_FLOAT_EQ(input.GetAxis("Horizontal"), -0.3f);

    input.SetKeyState(kKeyLeft, false);
    RunFrames(2);
    EXPECT_EQ(input.GetAxis("Horizontal"), 0);
    EXPECT_EQ(input.GetAxis("horizontal"), 0);
}

TEST_F(InputManagerTest, MouseAndJoysticksMoveAxes) {
    input.MoveMouse({100, 50}, {12, -4});
    input.SetJoystickAxis(0, 0, 0.595f);
    input.SetJoystickAxis(0, 1, 0.1f);
    input.ProcessInput(0.1f);
    EXPECT_FLOAT_EQ(input.GetAxis("Mouse X"), 1.2f);
    EXPECT_FLOAT_EQ(input.GetAxis("Mouse Y"), -0.4f);
    EXPECT_FLOAT_EQ(input.GetAxis("Horizontal"), 0.5f);
    EXPECT_EQ(input.GetAxis("Vertical"), 0) << "The joystick rests within its dead zone";
    input.SetJoystickAxis(0, 1, 1);
    input.ProcessInput(0.1f);
    EXPECT_EQ(input.GetAxis("Vertical"), -1) << "The axis is inverted";
}
