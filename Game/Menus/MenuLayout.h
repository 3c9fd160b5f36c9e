// The menu and the page about the game keep their size in pixels, and stand around the middle of the window.
#pragma once

#include "NuvakEngine/Screen.h"
#include "NuvakEngine/ValueTypes.h"

#include <algorithm>

using namespace Nuvak;

namespace MenuLayout {

/// From the top left. In a small window it gives way to the bar and to the right edge.
inline Vector2 GetMiddle() {
    constexpr int kRoomAbove = 328, kRoomRight = 466;
    return Vector2(std::min(Screen::GetWidth() / 2, Screen::GetWidth() - kRoomRight),
                   std::max(Screen::GetHeight() / 2, kRoomAbove));
}

/// A rectangle whose corner is counted from the middle.
inline Rect Place(float x, float y, float width, float height) {
    const Vector2 middle = GetMiddle();
    return {middle.x + x, middle.y + y, width, height};
}

} // namespace MenuLayout
