#pragma once

#include "Game/Editor/HudWindow.h"

/// Tells the player something or asks him, in place of the whole HUD.
class NoticeWindow {
public:
    void Tell(std::string title, std::string text);
    /// The action runs when its button is chosen, and not "Cancel".
    void Ask(std::string title, std::string text, std::string caption, std::function<void()> action);

    void Show();

private:
    void Draw();

    HudWindow m_Window = {50, {440, 240}};
    std::string m_Title, m_Text, m_Caption;
    std::function<void()> m_Action;
};
