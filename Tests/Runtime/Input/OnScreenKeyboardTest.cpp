#include "Runtime/Input/OnScreenKeyboard.h"

#include "Platform/KeyCodes.h"

#include <gtest/gtest.h>

TEST(OnScreenKeyboard, TypesUntilReturn) {
    OnScreenKeyboard keyboard;
    keyboard.Open("Hill", false);
    keyboard.Type(" 7ä");
    EXPECT_EQ(keyboard.GetText(), "Hill 7ä");
    keyboard.TakeKey(kKeyBackspace, true);
    keyboard.TakeKey(kKeyBackspace, true);
    EXPECT_EQ(keyboard.GetText(), "Hill ") << "Backspace takes whole characters";
    EXPECT_TRUE(keyboard.IsOpen() && !keyboard.IsDone());
    keyboard.TakeKey(kKeyReturn, true);
    keyboard.Type("late");
    EXPECT_TRUE(!keyboard.IsOpen() && keyboard.IsDone());
    EXPECT_EQ(keyboard.GetText(), "Hill ");

    EXPECT_TRUE(keyboard.TakeKey(kKeyReturn, true)) << "The key that ended the text repeats into the game";
    keyboard.TakeKey(kKeyReturn, false);
    EXPECT_FALSE(keyboard.TakeKey(kKeyReturn, true));
}

TEST(OnScreenKeyboard, LongTextsHaveSeveralLines) {
    OnScreenKeyboard keyboard;
    keyboard.Open("a", true);
    keyboard.TakeKey(kKeyReturn, true);
    keyboard.Type("b");
    keyboard.TakeKey(kKeyEscape, true);
    EXPECT_EQ(keyboard.GetText(), "a\nb");
    EXPECT_TRUE(keyboard.IsDone());
}
