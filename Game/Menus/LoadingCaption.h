#pragma once

#include "Game/Levels/SkinStyle.h"
#include "NuvakEngine/Screen.h"

/// In the lower right corner.
inline void DrawLoadingCaption() {
    GUI::Label(Rect(Screen::GetWidth() - 160, Screen::GetHeight() - 50, 160, 50), "Loading...", Style("centered"));
}
