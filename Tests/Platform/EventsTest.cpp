// Both sources of events: the desktop and a file.

#include "Platform/Clock.h"
#include "Platform/DesktopEvents.h"
#include "Platform/EventFile.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/ReportedMessages.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include <sstream>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct EventWriter {
    std::ostringstream text;

    void operator()(const TouchEvent& event) {
        constexpr const char* phases[] = {"began", "moved", "stays", "ended", "cancelled"};
        text << "touch " << event.touch << ' ' << phases[event.phase] << ' ' << event.position.x << ' '
             << event.position.y << " from " << event.previousPosition.x << ' ' << event.previousPosition.y;
        if (event.tapCount > 1) text << " tap " << event.tapCount;
    }
    void operator()(const HoverEvent& event) { text << "hover " << event.position.x << ' ' << event.position.y; }
    void operator()(const MouseWayEvent& event) { text << "way " << event.way.x << ' ' << event.way.y; }
    void operator()(const WheelEvent& event) { text << "wheel " << event.turn.y; }
    void operator()(const KeyEvent& event) {
        text << KeyCodeToName(event.keyCode) << (event.isPressed ? " down" : " up");
    }
    void operator()(const TextEvent& event) { text << "typed " << event.text; }
    void operator()(const CompositionEvent& event) { text << "composes '" << event.text << "'"; }
    void operator()(const AccelerationEvent& event) {
        text << "feels " << event.acceleration.x << ' ' << event.acceleration.y << ' ' << event.acceleration.z;
    }
    void operator()(const WindowSizeEvent& event) { text << "size " << event.width << ' ' << event.height; }
    void operator()(const ExposeEvent&) { text << "expose"; }
    void operator()(const TurnEvent&) { text << "turn"; }
    void operator()(const PauseEvent&) { text << "pause"; }
    void operator()(const ResumeEvent&) { text << "resume"; }
    void operator()(const QuitEvent&) { text << "quit"; }
};

/// Empties the queue.
std::vector<std::string> TakeAll(EventQueue& queue) {
    std::vector<std::string> events;
    for (PlatformEvent event; queue.Pop(event);) {
        EventWriter writer;
        std::visit(writer, event);
        events.push_back(writer.text.str());
    }
    return events;
}

void SendMouse(SDL_EventType type, int x, int y, int button = SDL_BUTTON_LEFT) {
    SDL_Event event = {.type = type};
    if (type == SDL_MOUSEMOTION) {
        event.motion.x = x;
        event.motion.y = y;
        event.motion.xrel = event.motion.yrel = 7;
    } else {
        event.button.button = button;
        event.button.x = x;
        event.button.y = y;
    }
    SDL_PushEvent(&event);
}

void SendKey(SDL_EventType type, SDL_Keycode key, SDL_Scancode scancode = SDL_SCANCODE_UNKNOWN, Uint16 modifiers = 0) {
    SDL_Event event = {.type = type};
    event.key.keysym = {scancode, key, modifiers, 0};
    SDL_PushEvent(&event);
}

void SendWindow(SDL_WindowEventID what) {
    SDL_Event event = {.type = SDL_WINDOWEVENT};
    event.window.event = what;
    event.window.windowID = SDL_GetWindowID(SDL_GL_GetCurrentWindow());
    SDL_PushEvent(&event);
}

class DesktopEventsTest : public testing::Test {
protected:
    DesktopEventsTest() {
        // What opening the window left behind, and the device at rest.
        desktop.Collect(queue);
        TakeAll(queue);
    }

    std::vector<std::string> Collect() {
        desktop.Collect(queue);
        return TakeAll(queue);
    }

    OffscreenWindow window{200, 100};
    DesktopEvents desktop{*window};
    EventQueue queue;
};

} // namespace

TEST_F(DesktopEventsTest, MouseIsAFingerAndAltAddsAMirroredOne) {
    SendMouse(SDL_MOUSEMOTION, 5, 5);
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20);
    SendKey(SDL_KEYDOWN, SDLK_LALT);
    SendMouse(SDL_MOUSEMOTION, 300, 30);
    SendMouse(SDL_MOUSEBUTTONUP, 50, 30);
    SendMouse(SDL_MOUSEMOTION, 60, 30);
    EXPECT_THAT(Collect(),
                ElementsAre("hover 5 5", "touch 0 began 10 20 from 10 20", "touch 0 moved 10 20 from 10 20",
                            "touch 1 began 190 80 from 190 80", "left alt down", "touch 0 moved 200 30 from 10 20",
                            "touch 1 moved 0 70 from 190 80", "touch 0 ended 50 30 from 200 30",
                            "touch 1 ended 150 70 from 0 70", "hover 60 30"));
}

TEST_F(DesktopEventsTest, OtherButtonsAreKeysAndLetGoWithTheFocus) {
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20, SDL_BUTTON_RIGHT);
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20, SDL_BUTTON_MIDDLE);
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20, SDL_BUTTON_X1);
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20, 200);
    SendMouse(SDL_MOUSEBUTTONUP, 10, 20, SDL_BUTTON_X1);
    SendWindow(SDL_WINDOWEVENT_FOCUS_LOST);
    EXPECT_THAT(Collect(), ElementsAre("mouse 1 down", "mouse 2 down", "mouse 3 down", "mouse 3 up", "mouse 1 up",
                                       "mouse 2 up", "pause"));
}

TEST_F(DesktopEventsTest, AHeldPointerStandsStillAndTheMouseGoesOn) {
    SendMouse(SDL_MOUSEMOTION, 10, 20);
    Collect();
    window->HoldPointer(true);
    SendMouse(SDL_MOUSEMOTION, 90, 90);
    SendMouse(SDL_MOUSEBUTTONDOWN, 90, 90);
    SendMouse(SDL_MOUSEMOTION, 95, 95);
    EXPECT_THAT(Collect(), ElementsAre("way 7 7", "touch 0 began 10 20 from 10 20", "way 7 7"));

    SendWindow(SDL_WINDOWEVENT_FOCUS_LOST);
    SendMouse(SDL_MOUSEMOTION, 90, 90);
    SendWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
    EXPECT_THAT(Collect(), ElementsAre("touch 0 cancelled 10 20 from 10 20", "pause", "resume"));

    SendKey(SDL_KEYDOWN, SDLK_LALT);
    SendKey(SDL_KEYDOWN, SDLK_s);
    SendMouse(SDL_MOUSEBUTTONDOWN, 90, 90);
    EXPECT_THAT(Collect(), ElementsAre("left alt down", "s down", "touch 0 began 10 20 from 10 20"))
        << "Alt is a key like any other";
}

TEST_F(DesktopEventsTest, AltWithKeysTiltsAndShakesTheDeviceAndTakesNoKey) {
    SendKey(SDL_KEYDOWN, SDLK_RALT);
    SendKey(SDL_KEYDOWN, SDLK_RIGHT);
    EXPECT_THAT(Collect(), ElementsAre("right alt down", "right down", "feels -0.877583 -0.479426 -0"));
    EXPECT_THAT(Collect(), IsEmpty());
    SendKey(SDL_KEYUP, SDLK_RIGHT);
    SendKey(SDL_KEYDOWN, SDLK_s);
    EXPECT_THAT(Collect(), ElementsAre("right up", "s down", "feels -4 -0 -0"));
    EXPECT_THAT(Collect(), ElementsAre("feels 2 -0 -0"));
    SendKey(SDL_KEYUP, SDLK_RALT);
    EXPECT_THAT(Collect(), ElementsAre("right alt up", "feels -1 -0 -0"));
}

TEST_F(DesktopEventsTest, KeysHaveTheirCodeOnAnyLayout) {
    SendKey(SDL_KEYDOWN, SDLK_a, SDL_SCANCODE_Q);
    SendKey(SDL_KEYDOWN, 0x444, SDL_SCANCODE_A); // Cyrillic
    SendKey(SDL_KEYDOWN, 0x431, SDL_SCANCODE_COMMA);
    SendKey(SDL_KEYDOWN, SDL_SCANCODE_TO_KEYCODE(SDL_SCANCODE_UNKNOWN), SDL_SCANCODE_GRAVE); // a dead accent
    SendKey(SDL_KEYDOWN, SDLK_F12);
    SendKey(SDL_KEYDOWN, SDLK_KP_7);
    SendKey(SDL_KEYDOWN, SDLK_KP_0);
    SendKey(SDL_KEYDOWN, SDLK_PAGEDOWN);
    SendKey(SDL_KEYDOWN, SDLK_AUDIOPLAY);
    EXPECT_THAT(Collect(), ElementsAre("a down", "a down", ", down", "` down", "f12 down", "[7] down", "[0] down",
                                       "page down down"));
}

TEST_F(DesktopEventsTest, AShortcutTypesNothingOnAnyKeyboard) {
    SDL_Event letter = {.type = SDL_TEXTINPUT};
    SDL_utf8strlcpy(letter.text.text, "ф", sizeof letter.text.text);
    for (const Uint16 modifiers : {KMOD_LCTRL, KMOD_NONE}) {
        SendKey(SDL_KEYDOWN, 0x444, SDL_SCANCODE_A, modifiers);
        SDL_PushEvent(&letter);
    }
    EXPECT_THAT(Collect(), ElementsAre("a down", "a down", "typed ф"));
}

TEST_F(DesktopEventsTest, WhatIsComposedComesAsItGrows) {
    SDL_Event event = {.type = SDL_TEXTEDITING};
    event.edit.text[0] = 'n';
    SDL_PushEvent(&event);
    event = {.type = SDL_TEXTEDITING_EXT};
    event.editExt.text = SDL_strdup("ni");
    SDL_PushEvent(&event);
    EXPECT_THAT(Collect(), ElementsAre("composes 'n'", "composes 'ni'"));
}

TEST_F(DesktopEventsTest, GamePausesWithoutTheFocusUnlessTheRunIsAutomatic) {
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20);
    SendWindow(SDL_WINDOWEVENT_FOCUS_LOST);
    SendWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
    SendMouse(SDL_MOUSEMOTION, 11, 20);
    EXPECT_THAT(Collect(), ElementsAre("touch 0 began 10 20 from 10 20", "touch 0 cancelled 10 20 from 10 20", "pause",
                                       "resume", "hover 11 20"));

    DrivenClock clock;
    SendWindow(SDL_WINDOWEVENT_FOCUS_LOST);
    SendMouse(SDL_MOUSEBUTTONDOWN, 10, 20);
    SendKey(SDL_KEYDOWN, SDLK_a);
    SDL_Event quit = {.type = SDL_QUIT};
    SDL_PushEvent(&quit);
    EXPECT_THAT(Collect(), ElementsAre("quit"));
}

TEST(EventFile, GivesTheEventsOfEachFrame) {
    OffscreenWindow window(200, 100);
    DesktopEvents desktop(*window);
    DrivenClock clock;
    auto file = EventFile::Parse("# A remark\n"
                                 "\n"
                                 "0 touch 3 down 10 20.5\n"
                                 "1 touch 3 move 15 20\r\n"
                                 "1  touch 3 up \n"
                                 "2 touch 0 down 16 21\n"
                                 "2 key left ctrl down\n"
                                 "2 key [ up\n"
                                 "3 compose hi\n"
                                 "3 compose\n"
                                 "3 type Hill  #7\n"
                                 "3 tilt 0 -1.5 0\n"
                                 "3 pause\n"
                                 "3 resume\n"
                                 "5 size 60 80\n"
                                 "5 touch 0 cancel",
                                 "ride.txt");
    ASSERT_TRUE(file);
    EventQueue queue;
    const auto collect = [&](int frame) {
        clock.Advance(0.1);
        file->Collect(frame, *window, queue);
        desktop.Collect(queue);
        return TakeAll(queue);
    };
    EXPECT_THAT(collect(0), ElementsAre("touch 3 began 10 20.5 from 10 20.5"));
    EXPECT_THAT(collect(1), ElementsAre("touch 3 moved 15 20 from 10 20.5", "touch 3 ended 15 20 from 15 20"));
    EXPECT_THAT(collect(2), ElementsAre("touch 0 began 16 21 from 16 21 tap 2", "left ctrl down", "[ up"));
    EXPECT_THAT(collect(3),
                ElementsAre("composes 'hi'", "composes ''", "typed Hill  #7", "feels 0 -1.5 0", "pause", "resume"));
    EXPECT_THAT(collect(4), IsEmpty());
    EXPECT_THAT(collect(5), ElementsAre("touch 0 cancelled 16 21 from 16 21 tap 2", "size 60 80"));
    EXPECT_LT(window->GetWidth(), window->GetHeight());
}

TEST(EventFile, NamesTheOddLine) {
    const struct {
        const char* line;
        const char* problem;
    } cases[] = {
        {"hello", "'hello' is no number"},
        {"-1 pause", "'-1' is out of range"},
        {"2 pause", "the line before is of a later frame"},
        {"5", "it ends too early"},
        {"5 jump", "there is no event 'jump', only touch, hover, way, wheel, key, type, compose, tilt, turn, pause, "
                   "resume and size"},
        {"5 turn over", "the device can't be turned 'over'"},
        {"5 turn face-up now", "'now' is too much"},
        {"5 pause now", "'now' is too much"},
        {"5 touch 0 down 5", "it ends too early"},
        {"5 touch 0 down 5 1e9", "'1e9' is out of range"},
        {"5 touch 0 down nan 5", "'nan' is out of range"},
        {"5 touch 0 push 5 5", "a touch can't 'push'"},
        {"5 touch 1 down 5 5", "touch 1 is down already"},
        {"5 touch 0 up", "touch 0 isn't down"},
        {"5 type", "it ends too early"},
        {"5 key lef ctrl down", "there is no key 'lef ctrl'"},
        {"5 key a", "a key goes down or up"},
        {"5 key a press", "a key goes down or up"},
        {"5 size 0 5", "'0' is out of range"},
    };
    for (const auto& odd : cases) {
        ReportedMessages reported;
        EXPECT_FALSE(EventFile::Parse("3 touch 1 down 1 1\n" + std::string(odd.line) + "\n9 pause", "ride.txt"));
        EXPECT_THAT(reported.messages, ElementsAre("ride.txt:2: " + std::string(odd.problem))) << odd.line;
    }
}
