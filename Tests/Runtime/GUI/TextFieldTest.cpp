#include "Runtime/GUI/TextEditingState.h"
#include "Runtime/Input/InputManager.h"
#include "Tests/Runtime/GUI/GUIFixture.h"

namespace {

/// Three fields, each 50 pixels below the other: a line of at most 20 characters, a secret, and several lines.
class TextFields : public GUIFixture {
protected:
    void SetUp() override {
        StartLevel();
        AddGUI([this] {
            GUI::SetNextControlName("line");
            changes += GUI::TextField({0, 0, 200, 40}, line, 20);
            GUI::SetNextControlName("secret");
            GUI::MaskedTextField({0, 50, 200, 40}, secret);
            GUI::SetNextControlName("lines");
            GUI::MultilineField({0, 100, 200, 70}, lines);
            GUI::Button({250, 0, 50, 50}, {});
            gameKeys += Event::GetCurrent().type == kRepaintEvent && Input::GetAnyKeyDown();
        });
    }

    std::string line, secret, lines;
    int changes = 0, gameKeys = 0;
};

} // namespace

TEST_F(TextFields, KeysEditAsAnywhereElse) {
    const struct {
        std::string_view keys, result; // with a | typed afterwards
    } cases[] = {
        {"", "Grün, 7 Hügel|"},
        {"left left left backspace", "Grün, 7 H|gel"},
        {"home right right delete", "Gr|n, 7 Hügel"},
        {"^left ^left", "Grün, |7 Hügel"},
        {"home #^right", "|, 7 Hügel"},
        {"#left #left left", "Grün, 7 Hüg|el"},
        {"^backspace ^backspace", "Grün, |"},
        {"home ^delete", "|, 7 Hügel"},
        {"^a", "|"},
        {"left #home", "|l"},
        {"up", "|Grün, 7 Hügel"},
        {"#^left ^x home ^v", "Hügel|Grün, 7 "},
        {"^a ^c home ^v ^v backspace", "Grün, |Grün, 7 Hügel"}, // as much as fits
        {"home left backspace end right delete", "Grün, 7 Hügel|"},
    };
    Click(190, 20);
    for (const auto& [keys, result] : cases) {
        line = "Grün, 7 Hügel";
        Keys("^end");
        Keys(keys);
        Type("|");
        EXPECT_EQ(line, result) << keys;
    }
}

TEST_F(TextFields, SeveralLinesAreWalkedAndScrolled) {
    lines = "000\n111\n222\n333";
    Click(12, 115);
    Keys("right down down down up return");
    Type("|");
    EXPECT_EQ(lines, "000\n111\n2\n|22\n333");
    Click(190, 155); // the last line in sight is the cursor's
    Keys("#^up ^x ^home ^v");
    EXPECT_EQ(lines, "|22000\n111\n2\n\n333");

    Keys("^a ^c");
    Click(100, 20);
    Keys("^v");
    EXPECT_EQ(line, "|22000 111 2  333");
}

TEST_F(TextFields, ThePointerPlacesTheCursorAndSelects) {
    const float digit = GUIStyle().CalcSize("0").x;
    const auto at = [&](int index) { return 10 + index * digit; };
    const auto typeAfter = [&](auto action) { return line = "0123 456", action(), Type("|"), line; };
    EXPECT_EQ(typeAfter([&] { Click(at(2), 2); }), "01|23 456");
    EXPECT_EQ(typeAfter([&] { Press(at(3), 38), DragTo(at(1), 200), Release(), RunFrames(12); }), "0|3 456");
    EXPECT_EQ(typeAfter([&] { Click(at(6), 20, 2); }), "0123 |");
    EXPECT_EQ(typeAfter([&] { Click(at(1), 20, 3); }), "|");
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(GUIUtility::GetHotControl(), 0);
}

TEST_F(TextFields, TheGameHasNoKeysUntilAFieldIsLeft) {
    const std::function<void()> waysOut[] = {[&] { Keys("return"); }, [&] { Click(270, 20); }, [&] { Click(270, 200); },
                                             [&] { // held, and repeating
                                                 for (int i = 0; i < 3; ++i)
                                                     Send(KeyEvent{kKeyEscape, true}), RunFrames();
                                                 EXPECT_FALSE(Input::GetKey(kKeyEscape));
                                                 Send(KeyEvent{kKeyEscape, false});
                                             }};
    for (const auto& leave : waysOut) {
        Send(KeyEvent{kKeyUp, true});
        Click(100, 20);
        EXPECT_FALSE(Input::GetKey(kKeyUp));
        gameKeys = 0;
        Keys("up r backspace");
        EXPECT_EQ(gameKeys, 0);

        leave();
        gameKeys = 0;
        Keys("r");
        Type("r");
        EXPECT_EQ(gameKeys, 1);
        EXPECT_EQ(line, "");
    }
}

TEST_F(TextFields, TabGoesRoundInBothDirections) {
    std::string order;
    for (const char* key : {"tab", "tab", "tab", "tab", "#tab", "#tab"}) {
        Keys(key);
        order += std::string(GUI::FocusedControlName()) + " ";
    }
    EXPECT_EQ(order, "line secret lines line lines secret ");

    line = "old";
    RunFrames();
    GUI::FocusNamedControl("line");
    Type("new");
    EXPECT_EQ(line, "new");
}

TEST_F(TextFields, AScriptKnowsWhenItHasTheFocusAndWhereThatLeavesIt) {
    std::string text;
    bool hasFocus = false;
    AddGUI([&] {
        GUI::TextField({0, 200, 200, 30}, text);
        hasFocus = GUIUtility::CurrentScriptHasKeyboardFocus();
        if (Event::GetCurrent().type == kKeyDownEvent) GUIUtility::MoveKeyboardFocusAndScroll(false);
    });
    RunFrames();
    EXPECT_FALSE(hasFocus) << "The script in front has it";
    Click(100, 215);
    EXPECT_TRUE(hasFocus);
    Keys("#tab");
    EXPECT_EQ(GUIUtility::GetKeyboardDirection(), -1);
    EXPECT_FALSE(hasFocus);
}

TEST_F(TextFields, ASecretIsNeitherShownNorCopied) {
    const auto pictureOf = [&](const char* text) { return secret = text, Keys("end"), ReadPicture(kWidth, kHeight); };
    Click(100, 70);
    EXPECT_EQ(ShareOfDifferentPixels(pictureOf("WWWW"), pictureOf("iäii"), 0), 0);
    EXPECT_GT(ShareOfDifferentPixels(pictureOf("WWWW"), pictureOf("W"), 0), 0);
    GUIUtility::SetSystemCopyBuffer("before");
    secret = "open sesame";
    Keys("^a ^c ^x home ^right");
    Type("!");
    EXPECT_EQ(GUIUtility::GetSystemCopyBuffer(), "before");
    EXPECT_EQ(secret, "open sesame!") << "Its blanks are secret, too";
}

TEST_F(TextFields, ACompositionShowsButIsNoText) {
    Click(100, 20);
    Keys("end");
    const Image before = ReadPicture(kWidth, kHeight);
    Send(CompositionEvent{"ni"});
    RunFrames();
    EXPECT_GT(ShareOfDifferentPixels(before, ReadPicture(kWidth, kHeight), 0), 0);
    EXPECT_EQ(line, "");
    GUIUtility::SetKeyboardControl(0);
    RunFrames();
    EXPECT_EQ(Input::GetCompositionString(), "");
}

TEST_F(TextFields, AScriptsKeyboardIsABarWithAField) {
    int clicksBehind = 0;
    AddGUI([&] { clicksBehind += GUI::Button({0, 0, 320, 240}, {}); });
    const std::function<void()> waysOut[] = {[&] { Keys("return"); }, [&] { Keys("esc"); }, [&] { Click(260, 210); }};
    for (const auto& leave : waysOut) {
        const iPhoneKeyboard keyboard = iPhoneKeyboard::Show("Hill");
        Type(" 7ä");
        Click(200, 210); // between the field and its button
        Keys("backspace");
        EXPECT_FALSE(keyboard.GetDone());
        leave();
        Type("late");
        EXPECT_TRUE(keyboard.GetDone());
        EXPECT_EQ(keyboard.GetText(), "Hill 7");
    }
    EXPECT_EQ(clicksBehind, 0);
}

TEST(TextEditingState, ADraggedSelectionMovesUnlessItIsDroppedIntoItself) {
    for (const auto& [target, result] : {std::pair(0, U"bcade"), {5, U"adebc"}, {2, U"abcde"}}) {
        TextEditingState editor;
        editor.text = U"abcde";
        editor.selectIndex = 1, editor.cursorIndex = 3, editor.altCursorIndex = target;
        editor.MoveSelectionToAltCursor();
        EXPECT_EQ(editor.text, result);
    }
}

TEST_F(GUIFixture, AFieldKeepsItsCursorWhenAnotherOneAppearsAboveIt) {
    StartLevel();
    bool isAsked = false;
    std::string answer = "no", text = "longer";
    AddGUI([&] {
        if (isAsked) GUI::TextField({0, 0, 200, 40}, answer);
        GUI::TextField({0, 50, 200, 40}, text);
    });
    Click(195, 70);
    Type("a");
    isAsked = true;
    RunFrames();
    Type("b");
    EXPECT_EQ(text, "longerab");
    EXPECT_EQ(answer, "no");
}
