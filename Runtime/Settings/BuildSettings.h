#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Utilities/Text.h"

#include <cstdint>
#include <string>
#include <vector>

namespace Nuvak {

/// Says which levels the player has. They are counted from 0; their names are those of their content files.
class BuildSettings : public GlobalGameManager {
    DECLARE_CLASS(BuildSettings, GlobalGameManager)
public:
    int GetLevelCount() const { return static_cast<int>(m_Levels.size()); }
    /// Empty for a level that there isn't.
    std::string GetLevelName(int index) const;
    /// The serialised file that holds the level; empty for a level that there isn't.
    std::string GetLevelPath(int index) const;
    /// The first level of the name, or that of the path as the list has it, without regard to case; or -1.
    int GetLevelIndexByName(std::string_view name) const;

    bool IsDynamicBatchingEnabled() const { return m_EnableDynamicBatching; }
    /// The engine version that the data was made with, as VersionStringToNumber packs it.
    uint32_t GetVersionNumber() const { return m_VersionNumber; }

    void Awake(AwakeMode mode) override;

private:
    bool HasLevel(int index) const { return index >= 0 && index < GetLevelCount(); }

    std::vector<std::string> m_Levels; // "Levels/Hills"
    bool m_EnableDynamicBatching = true;
    std::string m_Version = "1.6.0";
    uint32_t m_VersionNumber = VersionStringToNumber(m_Version);
};

} // namespace Nuvak
