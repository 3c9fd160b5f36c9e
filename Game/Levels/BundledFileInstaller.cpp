#include "Game/Levels/BundledFileInstaller.h"

#include "Game/GameState.h"
#include "Game/Support/FileModifier.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Web/Digests.h"

#include <algorithm>

Coroutine BundledFileInstaller::Start() {
    Installed = false;
    RemoveFormerFiles();
    for (const Ref<TextAsset>& file : Files) {
        LevelStore level(ToLevelFileName(std::string(file->GetName())));
        if (level.Exists(LevelStore::kBuiltIn)) continue;
        if (level.ReadFromData(file->GetScript()) == LevelReading::Done && level.Write(LevelStore::kBuiltIn))
            FileModifier::MarkNoBackup(level.GetFilePath(LevelStore::kBuiltIn));
        co_yield nullptr;
    }
    // An earlier version's level may have been the chosen one.
    if (GameState::ChosenLevelKind == LevelStore::kBuiltIn &&
        !LevelStore(ToLevelFileName(GameState::ChosenLevel)).Exists(LevelStore::kBuiltIn)) {
        GameState::ChosenLevel = GameState::kFirstLevel;
        GameState::ChosenLandscape = 0;
    }
    Installed = true;
}

void BundledFileInstaller::RemoveFormerFiles() const {
    for (const auto& [name, path] : LevelStore::FindFiles(LevelStore::kBuiltIn)) {
        std::string bytes;
        if (GetFileSize(path) > std::int64_t{LevelStore::kLargestFile} || !ReadWholeFileToString(bytes, path) ||
            std::ranges::count(FormerFiles, MD5HexString(bytes)) == 0)
            continue;
        LevelStore former(name);
        if (former.ReadFromData(bytes) == LevelReading::Done && RemovePath(path)) MoveBestTime(former);
    }
}

/// To the name that the track has now. Under its old one it would stand for another track.
void BundledFileInstaller::MoveBestTime(const LevelStore& former) const {
    const std::string name = ToShownLevelName(former.LevelName);
    const std::optional<float> best = GameState::BestTimes.Find(name);
    if (!best) return;
    GameState::BestTimes.Remove(name);
    for (const Ref<TextAsset>& file : Files) {
        LevelStore level(ToLevelFileName(std::string(file->GetName())));
        if (level.ReadFromData(file->GetScript()) == LevelReading::Done && level.HasTrackOf(former))
            GameState::BestTimes.Offer(ToShownLevelName(level.LevelName), *best);
    }
}

IMPLEMENT_SCRIPT(BundledFileInstaller)
