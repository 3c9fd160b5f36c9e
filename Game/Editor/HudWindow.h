#pragma once

#include "Game/Levels/SkinStyle.h"
#include "NuvakEngine/NuvakEngine.h"

/// The frame of one of the editor's windows. It stands in the middle between the bars, or as far from there as it has
/// been dragged, and never leaves the screen. Its cross and Escape close it.
class HudWindow {
public:
    static constexpr float kMargin = 24, kTop = 56, kButtonHeight = 48;

    HudWindow(int id, Vector2 size) : m_ID(id), m_Size(size) {}

    void SetHeight(float height) { m_Size.y = height; }
    /// In every "OnGUI". The flag outlives the call.
    void Show(bool& isOpen, std::string_view title, std::function<void()> drawContent);

    /// For the content: one of a row of buttons at the bottom.
    Rect GetButtonPlace(int index = 0, int count = 1) const;

private:
    int m_ID;
    Vector2 m_Size;
    Vector2 m_Shift;
};
