// Events of an automatic run, written by hand or by a test. Each line has a frame, counted from 0, and what happens
// before it runs. Lines that start with '#' are remarks.
//
//     # Two fingers at once; pixels count from the top left of the window.
//     10 touch 0 down 512 384
//     10 touch 1 down 80.5 60
//     12 touch 0 move 530 384
//     15 touch 0 up
//     15 touch 1 cancel
//     # The mouse without its button, and its wheel by two notches towards the user.
//     17 hover 300 200
//     18 wheel -2
//     # Its way to the right and down while the game holds the pointer, and its right button.
//     19 way 40 -5
//     19 key mouse 1 down
//     20 key left ctrl down
//     25 key left ctrl up
//     # What an input method puts together, and that it is through.
//     28 compose hi
//     29 compose
//     30 type Hill 7
//     # What the device's sensor feels from now on, in g.
//     40 tilt 0 -1 0
//     # How it is held: portrait, upside-down, landscape-left, landscape-right, face-up or face-down.
//     45 turn landscape-right
//     50 pause
//     60 resume
//     # The window's.
//     70 size 800 600
//
// Keys have the names of KeyCodes.h.
#pragma once

#include "Platform/Events.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

class Window;

class EventFile {
public:
    /// Nothing for a file that can't be read or has an odd line, which is reported with its number.
    static std::optional<EventFile> Read(const std::string& path);
    /// The same from a text. `name` stands for it in reports.
    static std::optional<EventFile> Parse(std::string_view text, const std::string& name);

    /// Adds the events of a frame. Frames are asked for in order.
    void Collect(int frame, Window& window, EventQueue& queue);

private:
    struct Line {
        int frame = 0;
        PlatformEvent event;
    };

    std::vector<Line> m_Lines;
    size_t m_Next = 0;
};

} // namespace Nuvak
