#include "Game/Editor/LevelDraft.h"

#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"

#include <future>

namespace {

constexpr char kName[] = "Draft";

std::string GetPath() { return JoinPath(GetDocumentsPath(), kName + std::string(LevelStore::kExtension)); }

/// The last change to the file, which waits for those before it.
std::future<void>& GetWork() {
    static std::future<void> work;
    return work;
}

template <class Change> void BeginChange(Change change) {
    GetWork() = std::async(std::launch::async, [before = std::move(GetWork()), change = std::move(change)] {
        if (before.valid()) before.wait();
        change();
    });
}

} // namespace

/// A draft has no picture: the name that it was going to have stands there.
void LevelDraft::Keep(LevelStore level) {
    level.Data = std::exchange(level.LevelName, kName);
    BeginChange([bytes = level.ToBytes(), path = GetPath()] {
        if (!WriteBufferToNewFile(bytes.data(), bytes.size(), path))
            Debug::LogWarning("The level in the editor has no draft: " + path + " can't be written.");
    });
}

void LevelDraft::Forget() {
    BeginChange([path = GetPath()] {
        if (IsRegularFile(path)) RemovePath(path);
    });
}

void LevelDraft::Finish() {
    if (GetWork().valid()) GetWork().wait();
}

std::optional<LevelStore> LevelDraft::Read() {
    Finish();
    LevelStore level(kName);
    std::string bytes;
    if (!IsRegularFile(GetPath()) || !ReadWholeFileToString(bytes, GetPath()) ||
        level.ReadFromData(bytes) != LevelReading::Done)
        return std::nullopt;
    level.LevelName = std::exchange(level.Data, {});
    return level;
}
