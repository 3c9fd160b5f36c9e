// Several fingers in the running player, as a touch screen sends them.

#include "Runtime/Engine/PlayerLoop.h"
#include "Tests/Runtime/GUI/GUIFixture.h"

#include <SDL.h>

namespace {

struct Finger {
    SDL_EventType what;
    int id;
    Vector2f place; // in the window of 320 x 240
};

constexpr SDL_EventType kDown = SDL_FINGERDOWN, kMove = SDL_FINGERMOTION, kUp = SDL_FINGERUP;

class FingersTest : public GUIFixture {
protected:
    void SetUp() override {
        GUIFixture::SetUp();
        GoLive();
        SetTargetFrameRate(200);
    }

    void RunFrame(const std::vector<Finger>& fingers) {
        for (const Finger& finger : fingers) {
            SDL_Event event = {.type = finger.what};
            event.tfinger.fingerId = finger.id;
            event.tfinger.x = finger.place.x / 320;
            event.tfinger.y = finger.place.y / 240;
            SDL_PushEvent(&event);
        }
        RunFrames();
    }

    static void SendFocus(bool isGained) {
        SDL_Event event = {.type = SDL_WINDOWEVENT};
        event.window.event = isGained ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
        event.window.windowID = SDL_GetWindowID(SDL_GL_GetCurrentWindow());
        SDL_PushEvent(&event);
    }
};

} // namespace

TEST_F(FingersTest, WhatIsTouchedReactsWhateverTheOthersDo) {
    constexpr Vector2f kLeft = {50, 20}, kMiddle = {160, 20}, kRight = {270, 20}, kNothing = {300, 100};
    constexpr Vector2f kSliderStart = {5, 210}, kSliderMiddle = {55, 210};
    std::string clicked;
    float value = 0;
    GUIStyle track, thumb;
    thumb.fixedWidth = 10;
    AddGUI([&] {
        if (GUI::Button({0, 0, 100, 40}, {})) clicked += 'l';
        if (GUI::Button({110, 0, 100, 40}, {})) clicked += 'm';
        if (GUI::Button({220, 0, 100, 40}, {})) clicked += 'r';
        value = GUI::HSlider({0, 200, 110, 20}, value, 0, 10, track, thumb);
    });
    const struct {
        const char* what;
        std::vector<std::vector<Finger>> frames;
        std::string clicked;
        float value = 0;
    } kCases[] = {
        {"One holds the landscape, another one taps",
         {{{kDown, 1, kNothing}}, {{kDown, 2, kLeft}}, {{kUp, 2, kLeft}}, {{kUp, 1, kNothing}}},
         "l"},
        {"They come together, one on nothing",
         {{{kDown, 1, kNothing}, {kDown, 2, kLeft}}, {{kUp, 1, kNothing}}, {{kUp, 2, kLeft}}},
         "l"},
        {"Nobody touches what lies between two buttons",
         {{{kDown, 1, kLeft}, {kDown, 2, kRight}}, {}, {{kUp, 1, kLeft}, {kUp, 2, kRight}}},
         "l"},
        {"One after the other",
         {{{kDown, 1, kLeft}}, {{kUp, 1, kLeft}}, {{kDown, 2, kRight}}, {{kUp, 2, kRight}}},
         "lr"},
        {"A short tap comes while another finger lets go",
         {{{kDown, 1, kLeft}}, {{kDown, 2, kRight}, {kUp, 1, kLeft}}, {{kUp, 2, kRight}}},
         "lr"},
        {"... also when the other one came later",
         {{{kDown, 1, kNothing}},
          {{kDown, 2, kLeft}},
          {{kUp, 1, kNothing}},
          {{kDown, 3, kRight}, {kUp, 2, kLeft}},
          {{kUp, 3, kRight}}},
         "lr"},
        {"A slider stays with its finger",
         {{{kDown, 1, kSliderStart}},
          {{kDown, 2, kNothing}},
          {{kMove, 2, kMiddle}},
          {{kMove, 1, kSliderMiddle}},
          {{kUp, 2, kMiddle}},
          {{kUp, 1, kSliderMiddle}}},
         "",
         5},
    };
    for (const auto& [what, frames, expectedClicks, expectedValue] : kCases) {
        clicked.clear();
        value = 0;
        for (const auto& fingers : frames) RunFrame(fingers);
        RunFrames(2);
        EXPECT_EQ(clicked, expectedClicks) << what;
        EXPECT_NEAR(value, expectedValue, 0.01f) << what;
        EXPECT_EQ(GUIUtility::GetHotControl(), 0) << what;
    }
}

TEST_F(FingersTest, AFingerWhoseDragsTheGUIFollowsIsFollowedAgainAfterATap) {
    std::vector<Vector2f> drags;
    AddGUI([&] {
        if (Event::GetCurrent().type == kMouseDragEvent) drags.push_back(Event::GetCurrent().mousePosition);
    });
    RunFrame({{kDown, 1, {10, 100}}});
    RunFrame({{kDown, 2, {300, 10}}});
    RunFrame({{kUp, 2, {300, 10}}});
    drags.clear();
    RunFrame({{kMove, 1, {20, 100}}});
    ASSERT_EQ(drags.size(), 1);
    EXPECT_NEAR(drags[0].x, 20, 0.01f);
}

TEST_F(FingersTest, AFingerThatWasCutOffIsOverUntilItComesAnew) {
    RunFrame({{kDown, 1, {100, 100}}});
    EXPECT_EQ(Input::GetTouchCount(), 1);
    SendFocus(false);
    RunFrame({{kMove, 1, {110, 100}}});
    SendFocus(true);
    RunFrame({{kMove, 1, {120, 100}}});
    RunFrame({{kMove, 1, {130, 100}}});
    EXPECT_EQ(Input::GetTouchCount(), 0);
    RunFrame({{kUp, 1, {130, 100}}, {kDown, 2, {130, 100}}});
    EXPECT_EQ(Input::GetTouchCount(), 1);
}

TEST_F(FingersTest, OneAtRestIsWhereItIsAfterTheWindowGotAnotherHeight) {
    RunFrame({{kDown, 1, {100, 200}}});
    EXPECT_NEAR(Input::GetTouch(0).position.y, 40, 0.01f);
    Send(WindowSizeEvent{320, 300});
    RunFrames();
    EXPECT_NEAR(Input::GetTouch(0).position.y, 100, 0.01f);
    EXPECT_EQ(Input::GetTouch(0).deltaPosition, Vector2f());
}
