#include "Tools/Import/ImportCache.h"

#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tools/AppendBytes.h"
#include "Tools/FileStamp.h"
#include "Tools/Import/Importers.h"

#include <atomic>
#include <thread>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Nuvak {

namespace {

/// How an entry begins. The bytes of its objects follow, one after the other.
struct EntryHead {
    struct Object {
        int classID = 0, instanceID = 0;
        uint32_t size = 0;

        template <class TransferFunction> void Transfer(TransferFunction& transfer) {
            transfer.Transfer(classID, "classID");
            transfer.Transfer(instanceID, "instanceID");
            transfer.Transfer(size, "size");
        }
    };

    std::string stamp; ///< what it was made of
    std::vector<std::string> otherFiles;
    std::vector<Object> objects;
    std::string text;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(stamp, "stamp");
        transfer.Transfer(otherFiles, "otherFiles");
        transfer.Transfer(objects, "objects");
        transfer.Transfer(text, "text");
    }
};

std::string StampSource(const ContentSource& source) {
    const Importer* const importer = FindImporter(source.importedFile);
    return (importer && !importer->knowsGame ? StampImporters() : StampThisProgram()) + StampFile(source.importedFile) +
           PrintText(source.text);
}

std::string StampOtherFiles(std::span<const std::string> paths) {
    std::string stamps;
    for (const std::string& path : paths) stamps += StampFile(path);
    return stamps;
}

std::vector<std::byte> MakeEntry(const std::string& path, const ContentSource& source, ContentErrors& errors,
                                 int scale) {
    EntryHead head;
    head.stamp = StampSource(source); // first: the file may be saved again while it is imported
    const ImportedAsset asset = ImportFile(source.importedFile, source.text, errors, path, scale);
    head.stamp += StampOtherFiles(asset.otherFiles);
    head.otherFiles = asset.otherFiles;
    head.text = asset.text;
    std::vector<std::byte> objects, entry;
    for (Object* object : asset.objects) {
        const std::vector<std::byte> bytes = WriteObjectToBuffer(*object);
        head.objects.push_back({object->GetClassID(), object->GetInstanceID(), static_cast<uint32_t>(bytes.size())});
        AppendBytes(objects, bytes);
    }
    for (Object* object : asset.objects) Object::DeleteObject(object);
    BinaryWriteTransfer(entry).Transfer(head, "head");
    AppendBytes(entry, objects);
    return entry;
}

/// Nothing from one that is damaged, or that no longer holds for its source.
std::optional<StoredImport> ReadEntry(const KeptBytes& entry, const ContentSource* source = nullptr) {
    MemoryCacher cache(entry.bytes);
    BinaryReadTransfer transfer(cache, 0, entry.bytes.size());
    EntryHead head;
    head.Transfer(transfer);
    if (transfer.IsOutOfRange()) return {};
    if (source && head.stamp != StampSource(*source) + StampOtherFiles(head.otherFiles)) return {};

    StoredImport imported{.objects = {}, .text = head.text, .owner = entry.owner};
    std::span<const std::byte> bytes = entry.bytes.subspan(transfer.GetPosition());
    for (const EntryHead::Object& object : head.objects) {
        if (object.size > bytes.size()) return {};
        imported.objects.push_back({object.classID, object.instanceID, bytes.first(object.size)});
        bytes = bytes.subspan(object.size);
    }
    return imported;
}

std::optional<StoredImport> ReadEntry(const std::string& path, const ContentSource& source) {
    const std::optional<KeptBytes> entry = MapFile(path);
    return entry ? ReadEntry(*entry, &source) : std::nullopt;
}

/// Several programs may write the same entry at once. One that can't be written is made again the next time.
void WriteEntry(const std::string& path, std::span<const std::byte> entry) {
    const std::string ownPath = path + "." + std::to_string(getpid());
    File file;
    if (!MakeDirectoryTree(GetParentPath(path)) || !file.Open(ownPath, FileMode::Write, true)) return;
    if (!file.Append(entry.data(), entry.size()) || std::rename(ownPath.c_str(), path.c_str()) != 0)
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
    const std::string entryPath = m_Folder.empty() ? "" : GetEntryPath(path, scale);
    if (std::optional<StoredImport> kept = ReadEntry(entryPath, source)) return std::move(*kept);

    ContentErrors ownErrors;
    const auto entry = std::make_shared<const std::vector<std::byte>>(MakeEntry(path, source, ownErrors, scale));
    if (!m_Folder.empty() && ownErrors.IsEmpty()) WriteEntry(entryPath, *entry);
    errors.Add(ownErrors);
    return *ReadEntry({*entry, entry});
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
