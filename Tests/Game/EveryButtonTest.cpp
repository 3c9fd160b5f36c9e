// However one comes to a screen: whoever presses a button 0.3 s after he can have seen it is answered. The buttons are
// found by pressing everywhere. Only what has come where the last click was waits for longer.
// EVERY_CLICK=1 also tries what comes of a click on each of them, and prints a table.

#include "Game/Menus/MenuLayout.h"
#include "Runtime/GUI/GUIManager.h"
#include "Runtime/GUI/GUIState.h"
#include "Runtime/Input/InputEvent.h"
#include "Tests/Game/Editor/EditorFixture.h"

#include <map>

namespace {

constexpr int kReactionFrames = 9;
constexpr Vector2 kStep = {40, 24}; ///< less than the smallest button
constexpr Vector2 kAboutTab = {752, 26};
constexpr Vector2 kNextLevel = {738, 432}, kReplay = {672, 516};

class EveryButton : public EditorFixture {
protected:
    /// By a place in each.
    using Buttons = std::map<int, Vector2>;

    struct View {
        const char* name;
        std::function<void()> enter;
    };

    /// The control that takes a press there, or would if it were the first one. 0 for none. Nothing is clicked.
    static int Press(Vector2 pixel, bool isFirst) {
        GUIState& state = GetGUIState();
        const PressRule rule = state.pressRule;
        if (isFirst) state.pressRule.SetDoubleClickTime(0);
        const auto send = [&](const InputEvent& event) {
            GetInputEventQueue().Push(event);
            GetGUIManager().DoInputEvents();
        };
        send({.type = kMouseDownEvent, .mousePosition = pixel});
        const int control = state.hotControl;
        send({.type = kMouseUpEvent, .mousePosition = pixel, .isCancelled = true});
        state.pressRule = rule;
        return control;
    }

    /// Those that don't answer, and all.
    static std::pair<Buttons, Buttons> TryAll() {
        Buttons deaf, all;
        for (float y = kStep.y / 2; y < static_cast<float>(Screen::GetHeight()); y += kStep.y)
            for (float x = kStep.x / 2; x < static_cast<float>(Screen::GetWidth()); x += kStep.x) {
                const int answering = Press({x, y}, false), control = answering ? answering : Press({x, y}, true);
                if (control) all.emplace(control, Vector2(x, y));
                if (control && !answering) deaf.emplace(control, Vector2(x, y));
            }
        return {deaf, all};
    }

    void WaitUntilSeen() {
        RunFrames(3);
        ASSERT_TRUE(RideUntil([] { return GameState::PreviewReady; }));
        RunFrames(kReactionFrames);
    }

    void ClickOn(Vector2 pixel) {
        RunFrames(30);
        PlayerFixture::Click(pixel);
    }

    void RideToTheFlag() {
        Application::LoadLevel("Ride");
        RunFrames(3);
        ASSERT_TRUE(RideUntil(GameState::IsRideLive));
        PutBike(Script::GetTransform(Script::Find("End piece")).GetPosition() + Vector3(-200, 40, 0));
        Hold({kKeyUp});
        ASSERT_TRUE(RideUntil([] { return GameState::Finished; }));
        Hold({});
    }

    void EndReplayAt(Vector2 pixel) {
        RideToTheFlag();
        ClickOn(kReplay);
        ASSERT_TRUE(GameState::IsReplayShown());
        ClickOn(pixel);
        ASSERT_FALSE(GameState::IsReplayShown());
    }

    void EnterEditorWithLevel() {
        ClickOn(kMenuTab);
        ClickOn(kEditorTab);
        RunFrames(3);
        if (!GameState::LandscapeBuilt) DrawGround();
        Place(kCrate, {0, 300, 0});
    }

    void Use(Tool tool) {
        EnterEditorWithLevel();
        RunFrames(30);
        Click(tool);
    }

    const View m_Views[13] = {
        {"the flag", [this] { RideToTheFlag(); }},
        {"the flag, behind a replay", [this] { EndReplayAt(kNextLevel); }},
        {"the next level", [this] { RideToTheFlag(), ClickOn(kNextLevel); }},
        {"the menu", [this] { ClickOn(kMenuTab); }},
        {"the page about the game", [this] { ClickOn(kAboutTab); }},
        {"the editor", [this] { EnterEditorWithLevel(); }},
        {"the window to save", [this] { Use(Tool::Save); }},
        {"the window to open", [this] { Use(Tool::Open); }},
        {"the help", [this] { Use(Tool::Help); }},
        {"the question", [this] { Use(Tool::Clear); }},
        {"the editor, behind the question", [this] { Use(Tool::Clear), Key(kKeyEscape); }},
        {"a test ride", [this] { Use(Tool::Ride); }},
        {"the editor, behind a test ride", [this] { Use(Tool::Ride), RunFrames(30), Key(kKeyEscape); }},
    };
};

} // namespace

TEST_F(EveryButton, AnswersTheFirstPress) {
    const auto expectOnlyNear = [](const Buttons& deaf, Vector2 lastClick) {
        constexpr float kReach = 32; // of an unsteady hand
        for (const auto& [control, place] : deaf)
            EXPECT_LT((place - lastClick).Length(), kReach) << "at " << place.x << ", " << place.y;
    };
    for (const View& view : m_Views) {
        SCOPED_TRACE(view.name);
        view.enter();
        WaitUntilSeen();
        const auto [deaf, all] = TryAll();
        EXPECT_GE(all.size(), 2u);
        expectOnlyNear(deaf, GetGUIState().pressRule.GetLastPlace());
        if (!std::getenv("EVERY_CLICK")) continue;

        std::printf("%s: %zu controls, %zu wait\n", view.name, all.size(), deaf.size());
        for (const auto& [control, place] : all) {
            SCOPED_TRACE(testing::Message() << "A click at " << place.x << ", " << place.y);
            view.enter();
            ClickOn(place);
            WaitUntilSeen();
            const auto [deafThen, allThen] = TryAll();
            std::printf("    a click at %.0f, %.0f: %zu controls, %zu wait\n", place.x, place.y, allThen.size(),
                        deafThen.size());
            expectOnlyNear(deafThen, place);
            Key(kKeyEscape);
        }
        TakeMessages();
    }
}
