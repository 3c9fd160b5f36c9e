#pragma once

#include "Game/Bike/BikeControls.h"
#include "Game/GameState.h"
#include "Game/Levels/SkinStyle.h"

inline bool IsTouchAreaHeld() {
    for (int i = 0; i < Input::GetTouchCount(); ++i)
        for (const ControlReader::Area side : {ControlReader::kLeft, ControlReader::kRight})
            if (const Vector2 touch = Input::GetTouch(i).position;
                ControlReader::GetArea(side).Contains(touch.x, touch.y))
                return true;
    return false;
}

/// Both halves of the areas at the sides of the screen, where fingers steer, and what each does.
inline void DrawTouchAreas(const Texture* image, bool withNames) {
    constexpr std::string_view kLean[] = {"Lean forward", "Lean back"}, kDrive[] = {"Backwards", "Go!"};
    for (const ControlReader::Area side : {ControlReader::kLeft, ControlReader::kRight}) {
        Rect half = ControlReader::GetArea(side);
        half.height /= 2;
        half.y = static_cast<float>(Screen::GetHeight()) - 2 * half.height;
        const bool leans = (side == ControlReader::kLeft) != GameState::TouchAreasSwapped;
        for (const std::string_view name : leans ? kLean : kDrive) {
            GUI::DrawImage(half, image);
            const GUI::ColorScope faint({1, 1, 1, 0.6f});
            if (withNames) GUI::Label(half, name, Style("smallCentered"));
            half.y += half.height;
        }
    }
}
