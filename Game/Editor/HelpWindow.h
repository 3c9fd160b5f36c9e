#pragma once

#include "Game/Editor/HudWindow.h"
#include "Game/Editor/ToolIcons.h"

/// How to make a level, a step at a time, each beside its button's picture.
class HelpWindow {
public:
    void Open();
    /// The icons outlive the call.
    void Show(const ToolIcons& icons);

private:
    void Draw(const ToolIcons& icons);

    HudWindow m_Window = {10, {640, 410}};
    Vector2 m_Scroll;
};
