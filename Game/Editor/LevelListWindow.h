#pragma once

#include "Game/Editor/HudWindow.h"
#include "Game/Online/WebRequestHelper.h"

/// GameState's three lists of levels, to open one from.
class LevelListWindow {
public:
    /// Gets the LevelStore::Kind of the list, and the name of the level's file.
    using Opener = std::function<void(int kind, std::string fileName)>;

    /// On the player's own levels, if he has any and hasn't chosen another list.
    void Open();
    /// The helper outlives the call.
    void Show(const WebRequestHelper& web, Opener open);

private:
    void DrawTabs();
    void DrawList(const WebRequestHelper& web, const Opener& open);

    HudWindow m_Window = {12, {440, 410}};
    int m_ListTab = 0;
    bool m_IsTabChosen = false;
    Vector2 m_ListScroll;
};
