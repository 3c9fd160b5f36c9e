#include "Game/Editor/LevelDraft.h"

#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"

namespace {

constexpr char kName[] = "Draft";

std::string GetPath() {
    return JoinPath(Application::GetPersistentDataPath(), kName + std::string(LevelStore::kExtension));
}

} // namespace

/// A draft has no picture: the name that it was going to have stands there.
void LevelDraft::Keep(LevelStore level) {
    level.Data = std::exchange(level.LevelName, kName);
    const std::string bytes = level.ToBytes();
    if (!WriteBufferToNewFile(bytes.data(), bytes.size(), GetPath()))
        Debug::LogWarning("The level in the editor has no draft: " + GetPath() + " can't be written.");
}

void LevelDraft::Forget() {
    if (IsRegularFile(GetPath())) RemovePath(GetPath());
}

std::optional<LevelStore> LevelDraft::Read() {
    LevelStore level(kName);
    std::string bytes;
    if (!IsRegularFile(GetPath()) || !ReadWholeFileToString(bytes, GetPath()) ||
        level.ReadFromData(bytes) != LevelReading::Done)
        return std::nullopt;
    level.LevelName = std::exchange(level.Data, {});
    return level;
}
