#pragma once

#include "Game/Editor/HudWindow.h"

/// Says how the upload of a level is getting on.
class UploadWindow {
public:
    void Begin(std::string message);
    void Finish(std::string message);
    bool IsBusy() const { return !m_IsFinished; }

    void Show();

private:
    HudWindow m_Window = {80, {440, 260}};
    std::string m_Message;
    bool m_IsFinished = true;
    bool m_HasNews = false; ///< they wait until the player has closed another window
};
