#include "Tests/Runtime/GUI/GUIFixture.h"

namespace {

constexpr std::string_view kContent = R"(
PlayerSettings: {defaultScreenWidth: 1020, defaultScreenHeight: 680, defaultScreenOrientation: 3}
BuildSettings: {levels: [Levels/Skins]}
--- # Levels/Skins
objects:
  - Camera:
      components:
        - Camera: {m_BackGroundColor: 7d9bb0}
        - TestGUI: {Skins: [Skins/Mountain, Skins/Desert, Skins/Volcano]}
)";

class GameSkins : public GUIFixture {
    void SetUp() override { StartPlayer(m_Data); }
    void TearDown() override {
        StopPlayer();
        GUIFixture::TearDown();
    }

    DataFolder m_Data{kContent, {"Skins/", "Fonts/"}};
};

const GUIStyle& Style(std::string_view name) { return GUI::GetSkin().GetStyle(name); }

void DrawPanel() {
    std::string name = "Łódź, Горки";
    GUI::Box({0, -16, 320, 68});
    GUI::ButtonStrip({0, 0, 320, 52}, 1, {"Ride", "Menu", "Editor"}, Style("tab"));
    GUI::Box({0, 62, 320, 380});
    GUI::Label({20, 74, 280, 30}, "Level", Style("title"));
    GUI::Label({20, 74, 280, 30}, "by: Nuvak", Style("smallRight"));
    GUI::Box({20, 110, 280, 48}, {}, Style("well"));
    GUI::ButtonStrip({20, 110, 280, 48}, 0, {"Built-in", "Online", "My own"}, Style("tab"));
    GUI::Label({20, 164, 280, 44}, "00:14.36", Style("large"));
    GUI::HSlider({20, 212, 280, 24}, 0.3f, 0, 1);
    GUI::Toggle({20, 246, 140, 28}, true, "Sound");
    GUI::Toggle({170, 246, 140, 28}, false, "Music");
    GUI::TextField({20, 286, 280, 40}, name);
    GUI::HScrollbar({20, 336, 280, 20}, 20, 30, 0, 100);
    GUI::Button({20, 372, 135, 48}, "Again");
    GUI::Button({165, 372, 135, 48}, "Next level", Style("accent"));
    GUI::Button({100, 452, 120, 44}, "Replay", Style("plate"));
}

void DrawHelp(int) {
    GUI::Label({16, 52, 288, 90}, "Draw a track, place things on it, and ride it at once.", Style("paragraph"));
}

} // namespace

TEST_F(GameSkins, HaveTheColoursOfTheirLandscapes) {
    TestGUI& script = *Script::GetComponent<TestGUI>(*FindGameObject("Camera"));
    script.Controls = [&] {
        for (int i = 0; i < 3; ++i) {
            GUI::SetSkin(script.Skins[i]);
            GUI::BeginGroup({10 + 340.0f * i, 0, 320, 680});
            DrawPanel();
            GUI::EndGroup();
            GUI::Window(i, {10 + 340.0f * i, 510, 320, 150}, DrawHelp, "Help");
        }
    };
    Hover(280, 20);
    ExpectScreen("Tests/Game/Skins.png");
}
