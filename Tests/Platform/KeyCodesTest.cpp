#include "Platform/KeyCodes.h"

#include <gtest/gtest.h>

using namespace Nuvak;

TEST(KeyCodes, NamesAndCodesLeadToEachOther) {
    const struct {
        int code;
        const char* name;
    } keys[] = {
        {8, "backspace"},
        {33, "!"},
        {48, "0"},
        {97, "a"},
        {122, "z"},
        {255, "world 95"},
        {256, "[0]"},
        {271, "enter"},
        {281, "page down"},
        {282, "f1"},
        {296, "f15"},
        {304, "left shift"},
        {322, "undo"},
        {323, "mouse 0"},
        {329, "mouse 6"},
        {330, "joystick button 0"},
        {350, "joystick 1 button 0"},
        {529, "joystick 9 button 19"},
    };
    for (const auto& key : keys) {
        EXPECT_EQ(LookUpKeyCode(key.name), key.code) << key.name;
        EXPECT_EQ(KeyCodeToName(key.code), key.name);
    }
    for (const char* name : {"", "Space", "A", "%", "joystick 0 button 0"}) EXPECT_EQ(LookUpKeyCode(name), 0) << name;
    for (const int code : {-1, 0, 37, 65, 126, 297, 530}) EXPECT_EQ(KeyCodeToName(code), "") << code;
    EXPECT_EQ(KeyCodeToLabel(246), "ö");
    EXPECT_EQ(KeyCodeToLabel(kKeyPad0), "[0]");
}
