#include "Game/Editor/HudWindow.h"

#include "Game/Support/KeyPress.h"

namespace {

constexpr float kLift = 24; ///< the lower bar is the higher one
constexpr float kCrossSize = 44, kButtonWidth = 140, kButtonGap = 12;

} // namespace

void HudWindow::Show(bool& isOpen, std::string_view title, std::function<void()> drawContent) {
    if (!isOpen) return;
    const Vector2 room = Vector2(Screen::GetWidth(), Screen::GetHeight()) - m_Size;
    const Vector2 home = {Mathf::Floor(room.x / 2), Mathf::Floor(room.y / 2 - kLift)};
    const Rect place = {Mathf::Clamp(home.x + m_Shift.x, 0, room.x), Mathf::Clamp(home.y + m_Shift.y, 0, room.y),
                        m_Size.x, m_Size.y};
    const auto draw = [this, &isOpen, drawContent = std::move(drawContent)](int) {
        const Rect cross = {m_Size.x - kCrossSize - 4, 4, kCrossSize, kCrossSize};
        if (IsKeyPressed(kKeyEscape) || GUI::Button(cross, "×", Style("close"))) isOpen = false;
        drawContent();
        GUI::WindowDragArea();
    };
    const Rect dragged = GUI::Window(m_ID, place, draw, title);
    GUI::FocusWindow(m_ID);
    m_Shift = Vector2{dragged.x, dragged.y} - home;
}

Rect HudWindow::GetButtonPlace(int index, int count) const {
    const float slot = static_cast<float>(index) - static_cast<float>(count) / 2;
    return {(m_Size.x + kButtonGap) / 2 + slot * (kButtonWidth + kButtonGap), m_Size.y - kMargin - kButtonHeight,
            kButtonWidth, kButtonHeight};
}
