#pragma once

#include "Game/Levels/LevelStore.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Shaders/TextAsset.h"

/// Copies the levels that come with the game into their folder, one a frame. A file that is there already stays as it
/// is, unless it is damaged, or an earlier version's that nobody has changed.
class BundledFileInstaller : public Script {
public:
    ScriptArray<Ref<TextAsset>> Files;    ///< level files, each named like its level
    ScriptArray<std::string> FormerFiles; ///< MD5 digests of what earlier versions copied there
    SCRIPT_FIELDS(Files, FormerFiles)

    /// The copying has ended. What couldn't be written stands in the log.
    static inline bool Installed = false;
    SCRIPT_STATICS(Installed)

    Coroutine Start();

private:
    void ChooseTodaysLevel() const;
    /// An earlier version's level may have another number now. The first level for one that is no longer there.
    std::string FindTodaysName(const std::string& level) const;
    void RemoveFormerFiles() const;
    std::vector<LevelStore> FindFormerLevels() const;
    void MoveBestTimes(const std::vector<LevelStore>& formerLevels) const;
};
