#include "Runtime/Settings/BuildSettings.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/Path.h"

namespace Nuvak {

std::string BuildSettings::GetLevelName(int index) const {
    return HasLevel(index) ? StripExtension(GetFileNamePart(m_Levels[static_cast<size_t>(index)])) : "";
}

std::string BuildSettings::GetLevelPath(int index) const {
    if (!HasLevel(index)) return "";
    return index == 0 ? "mainData" : "level" + std::to_string(index - 1);
}

int BuildSettings::GetLevelIndexByName(std::string_view name) const {
    for (int index = 0; index < GetLevelCount(); ++index)
        if (CompareNoCase(GetLevelName(index), name) == 0 ||
            CompareNoCase(m_Levels[static_cast<size_t>(index)], name) == 0)
            return index;
    return -1;
}

void BuildSettings::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (m_Levels.empty()) m_Levels.emplace_back(); // there is always a first level
    m_VersionNumber = VersionStringToNumber(m_Version);
}

template <class TransferFunction> void BuildSettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Levels, "levels");

    // The file format has places here that this engine doesn't use.
    bool unusedFlags[] = {true, true, false, true, true, true, true};
    for (size_t i = 0; i < 6; ++i) transfer.Transfer(unusedFlags[i], ("unusedFlag" + std::to_string(i)).c_str());
    transfer.Transfer(m_EnableDynamicBatching, "enableDynamicBatching");
    transfer.Transfer(unusedFlags[6], "unusedFlag6");
    transfer.Align();

    transfer.Transfer(m_Version, "m_Version");
    std::string unusedText;
    transfer.Transfer(unusedText, "unusedText");
}

IMPLEMENT_CLASS(BuildSettings)

} // namespace Nuvak
