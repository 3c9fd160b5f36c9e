#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace Nuvak {
inline namespace Tests {

/// A script whose "OnGUI" a test writes.
class TestGUI : public Script {
public:
    std::function<void()> Controls;
    ScriptArray<Ref<GUISkin>> Skins;
    SCRIPT_FIELDS(Skins)

    void OnGUI() {
        if (Controls) Controls();
    }
};

/// A player with a black window of 320 x 240, and a user. What the engine reports fails the test, unless it takes that.
class GUIFixture : public RenderFixture {
protected:
    GUIFixture();
    void SetUp() override { StartLevel(); }
    void TearDown() override { EXPECT_THAT(TakeReports(), testing::IsEmpty()); }

    TestGUI& AddGUI(std::function<void()> controls);
    /// Runs code in one repaint event.
    void InRepaint(const std::function<void()>& code);
    /// Of the whole window, without the alpha that blending leaves.
    static void ExpectScreen(const std::string& referencePath);
    std::vector<std::string> TakeReports() { return std::exchange(m_Reported.messages, {}); }

    // Each of these takes a frame or more.
    void Press(float x, float y) { TouchAndRun(kTouchBegan, {x, y}); }
    void DragTo(float x, float y) { TouchAndRun(kTouchMoved, {x, y}); }
    void Release() { TouchAndRun(kTouchEnded, m_Finger); }
    /// Waits long enough afterwards for the next one to be no double click.
    void Click(float x, float y, int count = 1);
    void Hover(float x, float y);
    /// As Event::ParseKeyEvent takes them, with blanks between: "home #^right".
    void Keys(std::string_view keys);
    void Type(std::string text);

private:
    void TouchAndRun(TouchPhase phase, Vector2f position);

    ReportedMessages m_Reported;
    Vector2f m_Finger;
};

} // namespace Tests
} // namespace Nuvak
