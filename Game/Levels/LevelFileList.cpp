#include "Game/Levels/LevelFileList.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

ScriptArray<std::string> LevelFileList::List(int kind) {
    MakeDirectoryTree(LevelStore::GetFolder(kind));
    ScriptArray<std::string> names;
    for (const auto& [name, path] : LevelStore::FindFiles(kind)) names.Push(ToShownLevelName(name));
    std::ranges::stable_sort(names, [](const auto& a, const auto& b) { return CompareNoCase(a, b) < 0; });
    return names;
}

void LevelFileList::Refresh() {
    for (const int kind : {LevelStore::kBuiltIn, LevelStore::kOnline, LevelStore::kOwn})
        GameState::GetLevelNames(kind) = List(kind);
    SelectLevelFile();
}

void LevelFileList::SelectLevelFile() {
    const ScriptArray<std::string>& names = GameState::GetLevelNames(GameState::ChosenLevelKind);
    const auto chosen = std::ranges::find(names, GameState::ChosenLevel);
    GameState::ChosenLevelIndex = chosen == names.end() ? 0 : static_cast<int>(chosen - names.begin());
}

bool LevelFileList::IsLastChosen() {
    const ScriptArray<std::string>& names = GameState::GetLevelNames(GameState::ChosenLevelKind);
    return !names.empty() && names.back() == GameState::ChosenLevel;
}

void LevelFileList::SelectNext() {
    const ScriptArray<std::string>& names = GameState::GetLevelNames(GameState::ChosenLevelKind);
    if (names.empty()) return;
    SelectLevelFile();
    GameState::ChosenLevelIndex = (GameState::ChosenLevelIndex + 1) % names.GetLength();
    GameState::ChosenLevel = names[GameState::ChosenLevelIndex];
    LevelStore level(ToLevelFileName(GameState::ChosenLevel));
    if (level.Read(GameState::ChosenLevelKind) == LevelReading::Done) GameState::ChosenLandscape = level.GetLandscape();
}
