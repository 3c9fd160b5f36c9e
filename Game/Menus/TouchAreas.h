#pragma once

#include "Game/Bike/BikeControls.h"
#include "NuvakEngine/GUI.h"

/// Both halves of the areas at the sides of the screen, where fingers steer.
inline void DrawTouchAreas(const Texture* image) {
    for (const ControlReader::Area side : {ControlReader::kLeft, ControlReader::kRight}) {
        const Rect area = ControlReader::GetArea(side);
        const float half = area.height / 2, top = static_cast<float>(Screen::GetHeight()) - area.height;
        for (const float y : {top, top + half}) GUI::DrawImage(Rectf(area.x, y, area.width, half), image);
    }
}
