#include "Runtime/Web/DownloadCache.h"

#include "Platform/Clock.h"
#include "Platform/Folders.h"
#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/Guid.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"
#include "Runtime/Utilities/WebAddress.h"
#include "Runtime/Web/Digests.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include <unistd.h>

namespace Nuvak {

namespace {

constexpr int64_t kExpirationDelay = 150 * 24 * 60 * 60;

DownloadCache* s_Cache = nullptr;

int64_t Now() { return static_cast<int64_t>(CalendarSeconds()); }
bool HasExpired(int64_t time) { return time > 0 && time < Now() - kExpirationDelay; }

std::string JoinToRoot(const std::string& root, std::string_view name) {
    return root.empty() ? root : JoinPath(root, name);
}

std::set<std::string> ListEntries(const std::string& folder) {
    std::set<std::string> paths;
    if (!folder.empty()) ListFolder(folder, paths);
    return paths;
}

/// Also of the files that ListFolder passes over, since strangers choose the names.
int64_t GetFolderSize(const std::string& folder) {
    int64_t size = 0;
    std::error_code error;
    for (std::filesystem::recursive_directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        if (IsRegularFile(entry->path())) size += GetFileSize(entry->path());
    return size;
}

/// The lines of a folder's "__info".
struct Record {
    std::vector<std::string> lines;

    static Record Read(const std::string& folder) {
        std::string text;
        ReadWholeFileToString(text, JoinPath(folder, DownloadCacheFolder::kInfoFile));
        return {SplitString(text, '\n')};
    }
    bool Write(const std::string& folder) const {
        std::string text;
        for (const std::string& line : lines) text += line + '\n';
        File file;
        return file.OpenWithRetries(JoinPath(folder, DownloadCacheFolder::kInfoFile), FileMode::Write) &&
               file.Append(text.data(), text.size());
    }

    /// 0 when there is none.
    int64_t GetNumber(size_t line) const {
        int64_t number = 0;
        if (line < lines.size()) std::from_chars(lines[line].data(), lines[line].data() + lines[line].size(), number);
        return number;
    }
    /// 0 unless it is an entry's record.
    int64_t GetEntryTime() const { return GetNumber(0) < 0 ? GetNumber(1) : 0; }
};

} // namespace

DownloadCacheFolder::DownloadCacheFolder(const std::string& root, std::string_view name, int64_t maximumBytes)
    : m_Path(JoinToRoot(root, name)), m_TempPath(JoinToRoot(root, "Temp")), m_MaximumBytes(maximumBytes) {
    const auto scan = [this] {
        CleanTempFolder();
        ScanFolder();
        m_Scanned.count_down();
    };
    if (!m_ScanThread.Run(scan)) scan();
}

DownloadCacheFolder::~DownloadCacheFolder() { m_ScanThread.Join(true); }

void DownloadCacheFolder::CleanTempFolder() const {
    for (const std::string& path : ListEntries(m_TempPath))
        if (!IsFileOrFolderInUse(JoinPath(path, kLockFile))) RemovePath(path);
}

void DownloadCacheFolder::ScanFolder() {
    for (const std::string& path : ListEntries(m_Path)) {
        if (m_ScanThread.IsQuitRequested()) return;
        if (IsDirectory(path)) AddEntry(path);
    }
    if (!m_Path.empty() && IsDirectory(m_Path)) WriteFolderInfo();
}

void DownloadCacheFolder::WriteFolderInfo() {
    const Record before = Record::Read(m_Path);
    const int64_t expiration = before.lines.empty() ? Now() + kExpirationDelay : before.GetNumber(0);
    const std::scoped_lock lock(m_Mutex);
    const int64_t oldest = m_Entries.empty() ? 0 : m_Entries.front().time;
    Record{{std::to_string(expiration), "1", std::to_string(oldest)}}.Write(m_Path);
}

std::string DownloadCacheFolder::GetEntryPath(std::string_view url, int version) const {
    const std::string name = GetFileNameOfAddress(url) + (version == 0 ? "" : '@' + std::to_string(version));
    return JoinToRoot(m_Path, SHA1HexString(name));
}

std::optional<std::vector<UnpackedFile>> DownloadCacheFolder::OpenEntry(const std::string& path) {
    constexpr size_t kFirstName = 3;
    if (path.empty()) return std::nullopt;
    const Record record = Record::Read(path);
    const int64_t time = record.GetEntryTime();
    if (time <= 0 || HasExpired(time) || record.lines.size() < kFirstName) return std::nullopt;
    const auto names = std::span(record.lines).subspan(kFirstName);
    if (record.GetNumber(2) != std::ssize(names)) return std::nullopt;

    std::vector<UnpackedFile> files;
    for (const std::string& name : names) {
        std::optional<KeptBytes> content = IsUnpackedFileName(name) ? MapFile(JoinPath(path, name)) : std::nullopt;
        if (!content) return std::nullopt;
        files.push_back({name, std::move(*content)});
    }
    return files;
}

bool DownloadCacheFolder::MakeRoom(int64_t bytes) {
    m_Scanned.wait();
    if (bytes > m_MaximumBytes) return false;
    const std::scoped_lock lock(m_Mutex);
    int64_t room = m_MaximumBytes;
    for (const Entry& entry : m_Entries) room -= entry.size;
    for (auto entry = m_Entries.begin(); room < bytes && entry != m_Entries.end();) {
        if (IsDirectory(entry->path) && (IsFileOrFolderInUse(entry->path) || !RemovePath(entry->path))) {
            ++entry;
            continue;
        }
        room += entry->size;
        entry = m_Entries.erase(entry);
    }
    return room >= bytes;
}

std::string DownloadCacheFolder::GetTempFolder(File& lock) const {
    const std::string path = JoinToRoot(m_TempPath, FormatGUIDHex(CreateGUID()));
    const bool isMade = !path.empty() && MakeDirectoryTree(path) &&
                        lock.Open(JoinPath(path, kLockFile), FileMode::Write) && lock.Lock(FileLock::Exclusive);
    return isMade ? path : "";
}

bool DownloadCacheFolder::WriteInfoFile(const std::string& entryPath, const std::vector<std::string>& names) {
    Record record = {{"-1", std::to_string(Now()), std::to_string(names.size())}};
    record.lines.insert(record.lines.end(), names.begin(), names.end());
    return record.Write(entryPath);
}

void DownloadCacheFolder::AddEntry(const std::string& path) {
    const int64_t time = Record::Read(path).GetEntryTime();
    if (HasExpired(time) && RemovePath(path)) return;
    const int64_t size = GetFolderSize(path);
    const std::scoped_lock lock(m_Mutex);
    std::erase_if(m_Entries, [&](const Entry& entry) { return entry.path == path; });
    m_Entries.insert(std::ranges::upper_bound(m_Entries, time, {}, &Entry::time), {path, size, time});
}

DownloadCache::DownloadCache() { s_Cache = this; }
DownloadCache::~DownloadCache() { s_Cache = nullptr; }

const std::shared_ptr<DownloadCacheFolder>& DownloadCache::GetRoot() {
    if (!m_Folder) SetCurrentFolder("Shared");
    return m_Folder;
}

void DownloadCache::SetCurrentFolder(std::string_view name, int64_t maximumBytes) {
    m_Folder = nullptr; // its scan ends before the next begins
    m_Folder = std::make_shared<DownloadCacheFolder>(GetCacheRoot(), name, maximumBytes);
}

std::string DownloadCache::GetCacheRoot() {
    const std::string root = JoinPath(GetCachesPath(), "NuvakCache");
    return MakeDirectoryTree(root) && access(root.c_str(), W_OK) == 0 ? root : "";
}

DownloadCache& GetDownloadCache() {
    assert(s_Cache);
    return *s_Cache;
}

} // namespace Nuvak
