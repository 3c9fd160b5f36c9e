#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/Screen.h"

/// Two on each side of the screen, where fingers steer.
inline void DrawTouchAreas(const Texture* image) {
    constexpr int kSize = 240;
    for (const int left : {0, Screen::GetWidth() - kSize})
        for (const int top : {Screen::GetHeight() - kSize, Screen::GetHeight() - 2 * kSize})
            GUI::DrawImage(Rectf(left, top, kSize, kSize), image);
}
