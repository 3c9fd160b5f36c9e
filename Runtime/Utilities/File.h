// Files and folders. Relative paths start from the current directory of Path.h.
//
// A game that a script saves is a file too, at a path that Path.h joins:
//
//     const std::string path = JoinPath(Application::GetPersistentDataPath(), "Saved game");
//     if (!WriteBufferToNewFile(text.data(), text.size(), path)) m_Message = "It can't be saved. Is the disk full?";
//     if (!ReadWholeFileToString(text, path)) m_Message = "There is no saved game.";
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>

namespace Nuvak {

enum class FileMode {
    Read,
    Write,     // empties the file, or makes it
    ReadWrite, // an existing file
    Append,    // makes the file when there is none
};

/// Locks are advice between those who ask for them, in this process or another. They end when the file is closed.
enum class FileLock { Shared = 1, Exclusive = 2, None = 8 };

/// Bytes that last as long as `owner`.
struct KeptBytes {
    std::span<const std::byte> bytes;
    std::shared_ptr<const void> owner = {};
};

/// A file read and written at given positions, without a buffer of its own. Belongs to one thread at a time.
class File {
public:
    File() = default;
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    /// Reports a failure, unless `silent`.
    bool Open(const std::string& path, FileMode mode, bool silent = false);
    /// For a file that others may be changing: tries for most of a second, and reports nothing.
    bool OpenWithRetries(const std::string& path, FileMode mode);
    bool IsOpen() const { return m_Descriptor >= 0; }
    void Close();

    /// The number of bytes read: fewer than `size` when the file ends before, or can't be read.
    size_t Read(int64_t position, void* buffer, size_t size);
    bool Write(int64_t position, const void* buffer, size_t size);
    /// Writes where the last operation ended; at the end of the file in Append mode.
    bool Append(const void* buffer, size_t size);
    /// Waits until everything written has reached the disk.
    bool Flush();
    /// False when somebody else still has a lock that excludes it after so many seconds.
    bool Lock(FileLock lock, double patience = 0);

private:
    friend std::optional<KeptBytes> MapFile(const std::string& path);

    std::string m_Path;
    int m_Descriptor = -1;
    int64_t m_Position = 0; // where the last operation ended
};

/// A whole file as memory, read when it is looked at. The file counts as in use meanwhile.
std::optional<KeptBytes> MapFile(const std::string& path);

/// Whether somebody holds a lock on the file, or on one below the folder.
bool IsFileOrFolderInUse(const std::string& path);

/// 0 for what isn't a file.
int64_t GetFileSize(const std::string& path);
/// False, with `content` as it was, when there is no such file or it can't be read to its end.
bool ReadWholeFileToString(std::string& content, const std::string& path);
/// The first `size` bytes; false for a shorter file.
bool ReadFileHead(const std::string& path, void* buffer, size_t size);
/// Makes a file with this content, or replaces it. It is written beside its place and moved there when it is complete,
/// so that no failure costs the old content. What programs have left there that ended while they wrote it is removed.
bool WriteBufferToNewFile(const void* buffer, size_t size, const std::string& path);

bool IsDirectory(const std::string& path);
bool IsRegularFile(const std::string& path);

/// True when the folder exists afterwards. Makes no folders above it.
bool CreateDirectory(const std::string& path);
/// The same, with the folders above it.
bool MakeDirectoryTree(const std::string& path);

/// Adds the paths of a folder's entries, without the ignored ones.
bool ListFolder(const std::string& path, std::set<std::string>& entries);
/// Whether a name is that of a hidden, temporary or version control file: ".name", "name~", "name.tmp", "CVS".
bool IsIgnoredFileName(std::string_view name);

/// Removes a file, or a folder with all it holds. Links are removed, not followed. False when something is left, or
/// nothing was there.
bool RemovePath(const std::string& path);

} // namespace Nuvak
