#include "Game/Editor/LevelListWindow.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"

namespace {

constexpr Rect kTabs = {HudWindow::kMargin, HudWindow::kTop, 392, 48};
constexpr Rect kList = {HudWindow::kMargin, 116, 392, 270};
constexpr float kRowWidth = 368, kRowHeight = 50, kRowGap = 4;

std::string_view DescribeEmptyList(int kind, const WebRequestHelper& web) {
    if (kind == LevelStore::kBuiltIn) return "The game's levels are missing.";
    if (kind == LevelStore::kOwn) return "You haven't saved a level yet.";
    if (web.IsListPending()) return "Asking the level server...";
    return web.Failed ? "The level server doesn't answer.\nOpen this window again to retry." : "No online levels yet.";
}

} // namespace

void LevelListWindow::Open() {
    GameState::LevelListOpen = true;
    if (m_IsTabChosen) return;
    m_ListTab = GameState::GetLevelNames(LevelStore::kOwn).empty() ? LevelStore::kBuiltIn : LevelStore::kOwn;
}

void LevelListWindow::Show(const WebRequestHelper& web, Opener open) {
    if (!GameState::LevelListOpen) return;
    m_Window.Show(GameState::LevelListOpen, "Open level", [this, &web, open = std::move(open)] {
        DrawTabs();
        DrawList(web, open);
    });
}

void LevelListWindow::DrawTabs() {
    GUI::Box(kTabs, {}, Style("well"));
    const int tab = GUI::ButtonStrip(kTabs, m_ListTab, LevelStore::kFolderNames, Style("tab"));
    if (tab == std::exchange(m_ListTab, tab)) return;
    m_IsTabChosen = true;
    m_ListScroll = {};
}

/// Only the rows in sight: there may be thousands.
void LevelListWindow::DrawList(const WebRequestHelper& web, const Opener& open) {
    const ScriptArray<std::string>& names = GameState::GetLevelNames(m_ListTab);
    if (names.empty()) return GUI::Label(kList, DescribeEmptyList(m_ListTab, web), Style("centered"));

    const float height = kRowHeight * static_cast<float>(names.size());
    const float width = height > kList.height ? kRowWidth : kList.width;
    m_ListScroll = GUI::BeginScrollArea(kList, m_ListScroll, {0, 0, width, height});
    const std::string downloading = ToShownLevelName(web.GetPendingItem());
    std::string chosen;
    for (int i = Mathf::Max(Mathf::FloorToInteger(m_ListScroll.y / kRowHeight), 0); i < names.GetLength(); ++i) {
        const float top = kRowHeight * static_cast<float>(i);
        if (top > m_ListScroll.y + kList.height) break;
        const std::string caption =
            m_ListTab == LevelStore::kOnline && names[i] == downloading ? "Downloading..." : names[i];
        if (GUI::Button({0, top, width, kRowHeight - kRowGap}, Shorten(caption, GUI::GetSkin().button, width)))
            chosen = names[i];
    }
    GUI::EndScrollArea();
    if (!chosen.empty()) open(m_ListTab, ToLevelFileName(chosen));
}
