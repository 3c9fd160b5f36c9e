// Files and folders. Relative paths start from the current directory of Path.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <set>
#include <string>
#include <string_view>

enum class FileMode {
    Read,
    Write,     // empties the file, or makes it
    ReadWrite, // an existing file
    Append,
};

/// A file read and written at given positions. Belongs to one thread at a time.
class File {
public:
    File() = default;
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    /// Reports a failure, unless `silent`.
    bool Open(const std::string& path, FileMode mode, bool silent = false);
    bool IsOpen() const { return m_Stream != nullptr; }
    /// False, with a report, when what was written last didn't reach the file.
    bool Close();

    /// The number of bytes read: fewer than `size` at the end of the file, 0 after a failure.
    size_t Read(int64_t position, void* buffer, size_t size);
    bool Write(int64_t position, const void* buffer, size_t size);
    /// Writes where the last operation ended.
    bool Append(const void* buffer, size_t size);

private:
    bool Seek(int64_t position);

    std::FILE* m_Stream = nullptr;
    std::string m_Path;
    int64_t m_Position = 0; // -1 after a failure: the next access seeks
};

/// 0 for a file that can't be opened.
int64_t GetFileSize(const std::string& path);
/// `content` stays as it was when the file can't be opened, and is empty when it can't be read.
bool ReadWholeFileToString(std::string& content, const std::string& path);
/// The first `size` bytes; false for a shorter file.
bool ReadFileHead(const std::string& path, void* buffer, size_t size);
bool WriteBufferToNewFile(const void* buffer, size_t size, const std::string& path);
/// Writes beside the file and renames over it, so that the old content stays whole until the new one is.
bool ReplaceFile(const void* buffer, size_t size, const std::string& path);

bool IsDirectory(const std::string& path);
bool IsRegularFile(const std::string& path);

/// True when the folder exists afterwards.
bool CreateDirectory(const std::string& path);
/// The same, with the folders above it.
bool MakeDirectoryTree(const std::string& path);

/// Adds the path of every entry of a folder, but for hidden and temporary ones.
bool ListFolder(const std::string& path, std::set<std::string>& entries);
/// Whether a name is hidden or temporary: ".name", "name~", "name.tmp" or "CVS".
bool IsIgnoredFileName(std::string_view name);

/// Removes a file, or a folder with all it holds. Links are removed, not followed.
bool RemovePath(const std::string& path);
