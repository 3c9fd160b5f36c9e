#include "Tools/Import/ImportCache.h"

#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tools/FileStamp.h"
#include "Tools/Import/Importers.h"

#include <atomic>
#include <thread>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Nuvak {

template <class TransferFunction> void StoredImport::Object::Transfer(TransferFunction& transfer) {
    transfer.Transfer(classID, "classID");
    transfer.Transfer(instanceID, "instanceID");
    transfer.Transfer(bytes, "bytes");
}

namespace {

struct Entry {
    std::string stamp;
    std::vector<std::string> otherFiles;
    StoredImport imported;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(stamp, "stamp");
        transfer.Transfer(otherFiles, "otherFiles");
        transfer.Transfer(imported.objects, "objects");
        transfer.Transfer(imported.text, "text");
    }
};

std::string StampSource(const ContentSource& source) {
    return StampThisProgram() + StampFile(source.importedFile) + PrintText(source.text);
}

std::string StampOtherFiles(std::span<const std::string> paths) {
    std::string stamps;
    for (const std::string& path : paths) stamps += StampFile(path);
    return stamps;
}

Entry MakeEntry(const std::string& path, const ContentSource& source, ContentErrors& errors, int scale) {
    Entry entry;
    entry.stamp = StampSource(source); // first: the file may be saved again while it is imported
    const ImportedAsset asset = ImportFile(source.importedFile, source.text, errors, path, scale);
    entry.stamp += StampOtherFiles(asset.otherFiles);
    entry.otherFiles = asset.otherFiles;
    entry.imported.text = asset.text;
    for (Object* object : asset.objects) {
        const std::vector<std::byte> bytes = WriteObjectToBuffer(*object);
        entry.imported.objects.push_back({object->GetClassID(), object->GetInstanceID(),
                                          std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size())});
    }
    for (Object* object : asset.objects) Object::DeleteObject(object);
    return entry;
}

/// Nothing unless the entry is there and still holds.
std::optional<Entry> ReadEntry(const std::string& path, const ContentSource& source) {
    std::string bytes;
    if (!ReadWholeFileToString(bytes, path)) return {};
    MemoryCacher cache(std::as_bytes(std::span(bytes)));
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    Entry entry;
    entry.Transfer(transfer);
    if (transfer.IsOutOfRange() || entry.stamp != StampSource(source) + StampOtherFiles(entry.otherFiles)) return {};
    return entry;
}

/// Several programs may write the same entry at once. One that can't be written is made again the next time.
void WriteEntry(const std::string& path, Entry& entry) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer(bytes).Transfer(entry, "entry");
    const std::string ownPath = path + "." + std::to_string(getpid());
    File file;
    if (!MakeDirectoryTree(GetParentPath(path)) || !file.Open(ownPath, FileMode::Write, true)) return;
    if (!file.Append(bytes.data(), bytes.size()) || std::rename(ownPath.c_str(), path.c_str()) != 0)
        RemovePath(ownPath);
}

/// Shares the jobs 0 to `count` - 1 among copies of this process, and waits for them. Jobs may be left undone.
void RunInProcesses(size_t count, const std::function<void(size_t)>& job) {
    using Counter = std::atomic<size_t>;
    void* const shared = mmap(nullptr, sizeof(Counter), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) return;
    Counter& next = *new (shared) Counter(0);
    std::vector<pid_t> workers(std::min<size_t>(count, std::thread::hardware_concurrency()));
    for (pid_t& worker : workers) {
        if ((worker = fork()) != 0) continue;
        for (size_t index = next++; index < count; index = next++) job(index);
        _exit(0);
    }
    for (const pid_t worker : workers)
        if (worker > 0) waitpid(worker, nullptr, 0);
    munmap(shared, sizeof(Counter));
}

} // namespace

std::string ImportCache::GetEntryPath(std::string assetPath, int scale) const {
    std::ranges::replace(assetPath, '/', '+');
    if (scale > 1) assetPath += "@" + std::to_string(scale);
    return JoinPath(m_Folder, assetPath);
}

StoredImport ImportCache::Import(const std::string& path, const ContentSource& source, ContentErrors& errors,
                                 int scale) const {
    if (source.importedFile.empty()) return {};
    if (m_Folder.empty()) return MakeEntry(path, source, errors, scale).imported;
    const std::string entryPath = GetEntryPath(path, scale);
    if (std::optional<Entry> kept = ReadEntry(entryPath, source)) return std::move(kept->imported);

    ContentErrors ownErrors;
    Entry entry = MakeEntry(path, source, ownErrors, scale);
    if (ownErrors.IsEmpty()) WriteEntry(entryPath, entry);
    errors.Add(ownErrors);
    return std::move(entry.imported);
}

void ImportCache::Fill(const ContentFiles& content) const {
    std::set<std::string> unused;
    if (IsDirectory(m_Folder)) ListFolder(m_Folder, unused);
    std::vector<std::string> paths;
    for (const auto& [path, source] : content.assets) {
        for (int scale = 1; scale <= ScreenManager::kLargestScale; ++scale) unused.erase(GetEntryPath(path, scale));
        paths.push_back(path);
    }
    for (const std::string& path : unused) RemovePath(path);
    Fill(content, paths, 1);
}

void ImportCache::Fill(const ContentFiles& content, const std::vector<std::string>& paths, int scale) const {
    if (m_Folder.empty()) return;
    std::vector<std::string> missing;
    for (const std::string& path : paths) {
        const ContentSource& source = content.assets.at(path);
        if (!source.importedFile.empty() && !ReadEntry(GetEntryPath(path, scale), source)) missing.push_back(path);
    }
    RunInProcesses(missing.size(), [&](size_t index) {
        ContentErrors errors; // the build finds them again
        Import(missing[index], content.assets.at(missing[index]), errors, scale);
    });
}

} // namespace Nuvak
