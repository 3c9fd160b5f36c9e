#include "Game/Editor/LevelListWindow.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"

namespace {

constexpr Rect kTabs = {HudWindow::kMargin, HudWindow::kTop, 392, 48};
constexpr Rect kList = {HudWindow::kMargin, 116, 392, 270};
constexpr float kRowWidth = 368, kRowHeight = 50, kRowGap = 4;
constexpr std::array<std::string_view, 3> kEmptyTexts = {"The game's levels are missing.", "No online levels yet.",
                                                         "You haven't saved a level yet."};

} // namespace

void LevelListWindow::Open() {
    GameState::EditToolB = true;
    if (m_IsTabChosen) return;
    m_ListTab = GameState::GetLevelNames(LevelStore::kOwn).empty() ? LevelStore::kBuiltIn : LevelStore::kOwn;
}

void LevelListWindow::Show(std::string downloading, Opener open) {
    if (!GameState::EditToolB) return;
    m_Window.Show(GameState::EditToolB, "Open level",
                  [this, downloading = std::move(downloading), open = std::move(open)] {
                      DrawTabs();
                      DrawList(downloading, open);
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
void LevelListWindow::DrawList(const std::string& downloading, const Opener& open) {
    const ScriptArray<std::string>& names = GameState::GetLevelNames(m_ListTab);
    if (names.empty()) return GUI::Label(kList, kEmptyTexts.at(static_cast<size_t>(m_ListTab)), Style("centered"));

    const float height = kRowHeight * static_cast<float>(names.size());
    const float width = height > kList.height ? kRowWidth : kList.width;
    m_ListScroll = GUI::BeginScrollArea(kList, m_ListScroll, {0, 0, width, height});
    std::string chosen;
    for (int i = Mathf::Max(Mathf::FloorToInteger(m_ListScroll.y / kRowHeight), 0); i < names.GetLength(); ++i) {
        const float top = kRowHeight * static_cast<float>(i);
        if (top > m_ListScroll.y + kList.height) break;
        const std::string caption =
            m_ListTab == LevelStore::kOnline && names[i] == downloading ? "Downloading..." : names[i];
        if (GUI::Button({0, top, width, kRowHeight - kRowGap}, caption)) chosen = names[i];
    }
    GUI::EndScrollArea();
    if (!chosen.empty()) open(m_ListTab, ToLevelFileName(chosen));
}
