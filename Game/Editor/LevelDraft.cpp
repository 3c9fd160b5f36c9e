#include "Game/Editor/LevelDraft.h"

#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/PerPlayer.h"

#include <future>

namespace {

constexpr char kName[] = "Draft";
constexpr float kLineMark = 0;
constexpr char kTypedMark[] = "typed/";

std::string GetPath() { return JoinPath(GetDocumentsPath(), kName + std::string(LevelStore::kExtension)); }

struct Memory {
    std::string draft;  ///< what the editor shows: on a full disk it still outlives a look at the menu
    std::string inFile; ///< as this game has last written or read it. It belongs to the changes while one is at work
};

Memory& GetMemory() {
    static PerPlayer<Memory> memory;
    return *memory;
}

/// Whether another game has left its draft there since.
bool IsOfAnother(const std::string& path, const std::string& inFile) {
    std::string bytes;
    return IsRegularFile(path) && ReadWholeFileToString(bytes, path) && bytes != inFile;
}

/// The last change to the file, which waits for those before it.
std::future<void>& GetWork() {
    static std::future<void> work;
    return work;
}

template <class Change> void BeginChange(Change change) {
    GetWork() = std::async(std::launch::async, [before = std::move(GetWork()), change = std::move(change)]() mutable {
        // It lets go of the one before, which would hold all others.
        if (before.valid()) std::exchange(before, {}).wait();
        change();
    });
}

} // namespace

/// A draft has neither picture nor record. The rest stands there, as "saved track/own file/name", behind "typed/" when
/// the player has typed the name, and the mark of a line. Only new work that isn't saved takes the place of another
/// game's draft.
void LevelDraft::Keep(Draft draft) {
    LevelStore& level = draft.level;
    const bool isSaved = draft.IsSaved();
    level.Data = (draft.isNameTyped ? kTypedMark : "") + draft.savedTrack + '/' + draft.ownFileName + '/' +
                 std::exchange(level.LevelName, kName);
    level.RecordValue = draft.hasLandscape ? LevelStore::kNoRecord : kLineMark;
    GetMemory().draft = level.ToBytes();
    BeginChange([isSaved, bytes = GetMemory().draft, &inFile = GetMemory().inFile, path = GetPath()] {
        if ((isSaved || bytes == inFile) && IsOfAnother(path, inFile)) return;
        if (WriteBufferToNewFile(bytes.data(), bytes.size(), path))
            inFile = bytes;
        else
            Debug::LogWarning("The level in the editor has no draft: " + path + " can't be written.");
    });
}

void LevelDraft::Forget() {
    GetMemory().draft.clear();
    BeginChange([&inFile = GetMemory().inFile, path = GetPath()] {
        if (IsRegularFile(path) && !IsOfAnother(path, inFile)) RemovePath(path);
    });
}

void LevelDraft::Finish() {
    if (GetWork().valid()) GetWork().wait();
}

std::optional<LevelDraft::Draft> LevelDraft::Read() {
    Finish();
    auto& [bytes, inFile] = GetMemory();
    if (bytes.empty() && IsRegularFile(GetPath()) && ReadWholeFileToString(bytes, GetPath())) inFile = bytes;
    if (bytes.empty()) return std::nullopt;
    LevelStore level(kName);
    const LevelReading reading = level.ReadFromData(bytes);
    if (reading != LevelReading::Done && reading != LevelReading::Crowded) return std::nullopt;
    std::string rest = std::exchange(level.Data, {});
    const bool isNameTyped = rest.starts_with(kTypedMark);
    if (isNameTyped) rest.erase(0, std::size(kTypedMark) - 1);
    const std::string saved = GetParentPath(rest);
    level.LevelName = GetFileNamePart(rest);
    const bool hasLandscape = level.RecordValue != kLineMark;
    return Draft{std::move(level), hasLandscape, GetFileNamePart(saved), GetParentPath(saved), isNameTyped};
}
