// Keeps the files of packed downloads from run to run, below the user's caches:
//
//     NuvakCache/Shared/__info            when the folder expires, 1, and the time of its oldest entry
//     NuvakCache/Shared/<digest>/...      an entry: its files, and "__info" with -1, its time, their count and names
//     NuvakCache/Temp/<guid>/...          an entry that is being written, for as long as its "__lock" is locked
//
// Entries go after 150 days, or oldest first when room is needed. One whose files are open stays.
#pragma once

#include "Runtime/Utilities/Thread.h"
#include "Runtime/Web/UnpackedFile.h"

#include <latch>
#include <limits>
#include <mutex>
#include <optional>
#include <vector>

namespace Nuvak {

/// A folder of entries. Any thread may use it.
class DownloadCacheFolder {
public:
    static constexpr std::string_view kInfoFile = "__info", kLockFile = "__lock";

    /// Starts a thread that measures the entries and removes the expired ones. An empty root holds and takes nothing.
    DownloadCacheFolder(const std::string& root, std::string_view name, int64_t maximumBytes);
    ~DownloadCacheFolder();

    /// Addresses that end in the same file name share an entry. Empty without a root.
    std::string GetEntryPath(std::string_view url, int version) const;
    /// Nothing when the entry is missing, expired or damaged.
    static std::optional<std::vector<UnpackedFile>> OpenEntry(const std::string& path);

    // For the writer of an entry, in this order.

    /// Removes entries until so many more bytes fit. Waits for the measuring.
    bool MakeRoom(int64_t bytes);
    /// A new one, which stays while `lock` is open. Empty when none can be made.
    std::string GetTempFolder(File& lock) const;
    static bool WriteInfoFile(const std::string& entryPath, const std::vector<std::string>& names);
    /// Counts an entry, or removes it when it has expired.
    void AddEntry(const std::string& path);

private:
    struct Entry {
        std::string path;
        int64_t size;
        int64_t time;
    };

    void CleanTempFolder() const;
    void ScanFolder();
    void WriteFolderInfo();

    const std::string m_Path, m_TempPath;
    const int64_t m_MaximumBytes;
    std::mutex m_Mutex;
    std::vector<Entry> m_Entries; // the oldest first
    std::latch m_Scanned{1};
    Thread m_ScanThread;
};

/// Where one download belongs.
struct CachePlace {
    std::shared_ptr<DownloadCacheFolder> folder;
    std::string url;
    int version = 0;

    std::string GetEntryPath() const { return folder->GetEntryPath(url, version); }
};

/// Of the main thread. It touches the disk only once it is used.
class DownloadCache {
public:
    /// The cache is that of the process until it ends.
    DownloadCache();
    ~DownloadCache();

    /// The current folder: at first "Shared", without a limit.
    const std::shared_ptr<DownloadCacheFolder>& GetRoot();
    void SetCurrentFolder(std::string_view name, int64_t maximumBytes = std::numeric_limits<int64_t>::max());
    /// Empty when the user has no folder for caches.
    static std::string GetCacheRoot();

private:
    std::shared_ptr<DownloadCacheFolder> m_Folder;
};

/// While a player runs.
DownloadCache& GetDownloadCache();

} // namespace Nuvak
