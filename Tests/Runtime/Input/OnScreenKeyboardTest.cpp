#include "Runtime/Input/OnScreenKeyboard.h"

#include "Platform/KeyCodes.h"

#include <gtest/gtest.h>

TEST(OnScreenKeyboard, TypesUntilReturn) {
    OnScreenKeyboard keyboard;
    keyboard.Open("Hill", false);
    keyboard.Type(" 7ä");
    EXPECT_EQ(keyboard.GetText(), "Hill 7ä");
    keyboard.Press(kKeyBackspace);
    keyboard.Press(kKeyBackspace);
    EXPECT_EQ(keyboard.GetText(), "Hill ") << "Backspace takes whole characters";
    EXPECT_TRUE(keyboard.IsOpen() && !keyboard.IsDone());
    keyboard.Press(kKeyReturn);
    keyboard.Type("late");
    EXPECT_TRUE(!keyboard.IsOpen() && keyboard.IsDone());
    EXPECT_EQ(keyboard.GetText(), "Hill ");
}

TEST(OnScreenKeyboard, LongTextsHaveSeveralLines) {
    OnScreenKeyboard keyboard;
    keyboard.Open("a", true);
    keyboard.Press(kKeyReturn);
    keyboard.Type("b");
    keyboard.Press(kKeyEscape);
    EXPECT_EQ(keyboard.GetText(), "a\nb");
    EXPECT_TRUE(keyboard.IsDone());
}
