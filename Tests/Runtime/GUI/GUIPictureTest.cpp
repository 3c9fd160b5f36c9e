#include "Runtime/GUI/GUIText.h"
#include "Runtime/GUI/GUITexture.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Tests/Runtime/GUI/GUIFixture.h"
#include "Tests/Runtime/GUI/Gallery.h"

namespace {

class GUIPicture : public GUIFixture {
    void SetUp() override {}
};

constexpr std::string_view kElements = R"(
PlayerSettings: {defaultScreenWidth: 800, defaultScreenHeight: 680, defaultScreenOrientation: 3}
BuildSettings: {levels: [Levels/Gallery]}
--- # Levels/Gallery
objects:
  - Camera:
      components:
        - Camera: {m_BackGroundColor: [0.4, 0.6, 0.5, 1], m_CullingMask: [Default]}
        - GUILayer
  - Text:
      components:
        - Transform: {m_LocalPosition: [0.25, 0, 1]}
        - GUIText: {m_Text: "On whole pixels,\nover a picture", m_Anchor: LowerCenter, m_Alignment: Center, m_PixelOffset: [0.4, 15]}
  - Picture:
      components:
        - Transform: {m_LocalPosition: [0.25, 0, 0], m_LocalScale: [0.25, 0, 1]}
        - GUITexture: {m_Texture: Builtin/GameSkin/button on, m_PixelInset: {x: -10, y: 10, width: 20, height: 60},
                       m_LeftBorder: 10, m_RightBorder: 10, m_TopBorder: 10, m_BottomBorder: 10}
  - Scaled:
      components:
        - Transform: {m_LocalPosition: [0.5, 0.1, 0], m_LocalScale: [0.4, 0.5, 1]}
        - GUIText: {m_Text: Scaled text, m_PixelCorrect: false}
  - Unseen:
      layer: Water
      components:
        - Transform: {m_LocalPosition: [0.75, 0.1, 0]}
        - GUIText: {m_Text: Of another layer}
)";

} // namespace

TEST_F(GUIPicture, ShowsEveryControlAndElement) {
    StartPlayer(kElements);
    Gallery gallery;
    gallery.icon = GetBuiltinResource<Texture2D>("GameSkin/slider thumb.png");
    AddGUI([&] { gallery.Draw(); });
    Click(100, 345);
    Keys("#down");
    Hover(100, 216);
    ExpectScreen("Tests/Runtime/GUI/Gallery.png");

    const Rectf camera = {0, 0, 800, 680};
    EXPECT_EQ(FindGameObject("Picture")->GetComponent<GUITexture>()->GetScreenRect(camera), (Rectf{90, 10, 220, 60}));
    const Rectf text = FindGameObject("Text")->GetComponent<GUIText>()->GetScreenRect(camera);
    EXPECT_NEAR(text.x + text.width / 2, 200, 1);
    EXPECT_EQ(text.y, 15);
}

TEST_F(GUIPicture, NothingShowsOutsideOfItsClip) {
    StartLevel();
    InRepaint([] {
        GUI::BeginGroup({10, 10, 100, 100});
        GUI::BeginGroup({-20, 50, 50, 500});
        GUI::Button({-50, -50, 900, 900}, {});
        GUI::EndGroup();
        GUI::BeginGroup({200, 0, 50, 50}); // all outside
        GUI::Button({-500, -500, 900, 900}, "Far away");
        GUI::EndGroup();
        GUI::EndGroup();
    });
    const Image picture = ReadPicture(kWidth, kHeight);
    int wrongPixels = 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            wrongPixels += (picture.Row(kHeight - 1 - y)[4 * x] != 0) != Rectf{10, 60, 30, 50}.Contains(x, y);
    EXPECT_EQ(wrongPixels, 0);
}

TEST_F(GUIPicture, ControlsShowThePointerUnlessAWindowCoversThem) {
    StartLevel();
    constexpr int kNormal = 0x4b535e, kHover = 0x5f6977, kActive = 0x363c45;
    AddGUI([] {
        GUI::Button({0, 20, 200, 40}, {});
        GUI::Window(1, {150, 0, 100, 100}, [](int) {}, {});
    });
    const auto lookAfter = [&](auto action) { return action(), GetPixel(20, 40); };
    EXPECT_THAT(lookAfter([&] { Hover(50, 100); }), Shows(kNormal));
    EXPECT_FALSE(GUIUtility::GetMouseUsed());
    EXPECT_THAT(lookAfter([&] { Hover(170, 40); }), Shows(kNormal));
    EXPECT_THAT(lookAfter([&] { Hover(50, 40); }), Shows(kHover));
    EXPECT_TRUE(GUIUtility::GetMouseUsed());
    EXPECT_THAT(lookAfter([&] { Press(50, 40); }), Shows(kActive));
    EXPECT_THAT(lookAfter([&] { DragTo(50, 100); }), Shows(kNormal));
}
