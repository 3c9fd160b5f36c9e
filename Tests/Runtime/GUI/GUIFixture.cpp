#include "Tests/Runtime/GUI/GUIFixture.h"

#include "Tests/TestScripts.h"

#include <sstream>

IMPLEMENT_SCRIPT(TestGUI)

GUIFixture::GUIFixture() { RegisterTestScripts<TestGUI>(); }

TestGUI& GUIFixture::AddGUI(std::function<void()> controls) {
    TestGUI& script = *Script::AddComponent<TestGUI>(CreateGameObjectWithComponents("GUI", {}));
    script.Controls = std::move(controls);
    return script;
}

void GUIFixture::InRepaint(const std::function<void()>& code) {
    int runs = 0;
    TestGUI& script = AddGUI([&] {
        if (Event::GetCurrent().type == kRepaintEvent) ++runs, code();
    });
    RunFrames();
    script.Controls = nullptr;
    EXPECT_EQ(runs, 1);
}

void GUIFixture::ExpectScreen(const std::string& referencePath) {
    Image picture = ReadPicture(Screen::GetWidth(), Screen::GetHeight());
    picture.ReformatImage(picture.width, picture.height, TextureFormat::RGB24);
    ExpectPicture(picture, referencePath);
}

void GUIFixture::TouchAndRun(TouchPhase phase, Vector2f position) {
    m_Finger = position;
    Touch(phase, position.x, position.y);
    RunFrames();
}

void GUIFixture::Click(float x, float y, int count) {
    for (int i = 0; i < count; ++i) {
        Press(x, y);
        Release();
    }
    RunFrames(11);
}

void GUIFixture::Hover(float x, float y) {
    Send(HoverEvent{{x, y}});
    RunFrames();
}

void GUIFixture::Keys(std::string_view keys) {
    std::istringstream words{std::string(keys)};
    for (std::string word; words >> word;) {
        const Event key = Event::ParseKeyEvent(word);
        for (const bool isPressed : {true, false}) {
            if (key.modifiers & kShiftModifier) Send(KeyEvent{kKeyLeftShift, isPressed});
            if (key.modifiers & kControlModifier) Send(KeyEvent{kKeyRightCtrl, isPressed});
            Send(KeyEvent{key.keyCode, isPressed});
        }
    }
    RunFrames();
}

void GUIFixture::Type(std::string text) {
    Send(TextEvent{std::move(text)});
    RunFrames();
}
