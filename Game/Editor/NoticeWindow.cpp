#include "Game/Editor/NoticeWindow.h"

#include "Game/GameState.h"

void NoticeWindow::Tell(std::string title, std::string text) { Ask(std::move(title), std::move(text), "OK", nullptr); }

void NoticeWindow::Ask(std::string title, std::string text, std::string caption, std::function<void()> action) {
    m_Title = std::move(title);
    m_Text = std::move(text);
    m_Caption = std::move(caption);
    m_Action = std::move(action);
    GameState::NoticeOpen = true;
}

void NoticeWindow::Show() {
    m_Window.Show(GameState::NoticeOpen, m_Title, [this] { Draw(); });
}

void NoticeWindow::Draw() {
    GUI::Label({HudWindow::kMargin, HudWindow::kTop, 392, 104}, m_Text, Style("paragraph"));
    const int count = m_Action ? 2 : 1;
    if (m_Action && GUI::Button(m_Window.GetButtonPlace(0, count), "Cancel")) GameState::NoticeOpen = false;
    if (!GUI::Button(m_Window.GetButtonPlace(count - 1, count), m_Caption, Style("accent"))) return;
    GameState::NoticeOpen = false;
    if (const std::function<void()> action = std::exchange(m_Action, nullptr)) action(); // may have its own notice
}
