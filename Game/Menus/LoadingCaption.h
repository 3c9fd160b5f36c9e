#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/Screen.h"

/// In the lower right corner.
inline void DrawLoadingCaption() {
    GUI::Label(Rectf(Screen::GetWidth() - 160, Screen::GetHeight() - 50, 160, 50), "Loading...",
               GUI::GetSkin().GetStyle("centered"));
}
