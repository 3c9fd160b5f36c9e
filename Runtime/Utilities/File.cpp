#include "Runtime/Utilities/File.h"

#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

namespace Nuvak {

bool File::Open(const std::string& path, FileMode mode, bool silent) {
    Close();
    m_Path = path;
    constexpr int kFlags[] = {O_RDONLY, O_WRONLY | O_CREAT | O_TRUNC, O_RDWR, O_WRONLY | O_CREAT | O_APPEND};
    m_Descriptor = open(MakeAbsolutePath(path).c_str(), kFlags[static_cast<int>(mode)] | O_CLOEXEC, 0666);
    if (IsOpen()) return true;
    if (!silent) ReportMessage("Failed to open file at path: " + path);
    return false;
}

bool File::OpenWithRetries(const std::string& path, FileMode mode) {
    constexpr int kTries = 5;
    constexpr std::chrono::milliseconds kPause(200);
    for (int tries = 1; !Open(path, mode, true) && tries < kTries; ++tries) std::this_thread::sleep_for(kPause);
    return IsOpen();
}

void File::Close() {
    if (IsOpen() && close(m_Descriptor) != 0) ReportMessage("Closing file " + m_Path);
    m_Descriptor = -1;
    m_Position = 0;
}

/// Calls `transfer(bytes done)` until `size` bytes are done or one call does none.
template <class Transfer> static size_t TransferAll(size_t size, Transfer transfer) {
    size_t done = 0;
    while (done < size) {
        const ssize_t count = transfer(done);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        done += static_cast<size_t>(count);
    }
    return done;
}

size_t File::Read(int64_t position, void* buffer, size_t size) {
    if (!IsOpen()) {
        ReportMessage("Reading failed because the file was not opened");
        return 0;
    }
    const size_t count = TransferAll(size, [&](size_t done) {
        return pread(m_Descriptor, static_cast<char*>(buffer) + done, size - done,
                     position + static_cast<int64_t>(done));
    });
    m_Position = position + static_cast<int64_t>(count);
    return count;
}

bool File::Write(int64_t position, const void* buffer, size_t size) {
    if (!IsOpen()) {
        ReportMessage("Writing failed because the file was not opened");
        return false;
    }
    const size_t count = TransferAll(size, [&](size_t done) {
        return pwrite(m_Descriptor, static_cast<const char*>(buffer) + done, size - done,
                      position + static_cast<int64_t>(done));
    });
    m_Position = position + static_cast<int64_t>(count);
    return count == size;
}

bool File::Append(const void* buffer, size_t size) { return Write(m_Position, buffer, size); }

bool File::Flush() { return fdatasync(m_Descriptor) == 0; }

bool File::Lock(FileLock lock, double patience) {
    constexpr std::chrono::duration<double> kPause(0.02);
    for (; flock(m_Descriptor, static_cast<int>(lock) | LOCK_NB) != 0; patience -= kPause.count()) {
        if (errno != EWOULDBLOCK || patience <= 0) return false;
        std::this_thread::sleep_for(kPause);
    }
    return true;
}

std::optional<KeptBytes> MapFile(const std::string& path) {
    File file;
    if (!IsRegularFile(path) || !file.Open(path, FileMode::Read, true)) return std::nullopt;
    const auto size = static_cast<size_t>(lseek(file.m_Descriptor, 0, SEEK_END));
    if (size == 0) return KeptBytes();
    file.Lock(FileLock::Shared); // the mapping keeps it
    void* const start = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file.m_Descriptor, 0);
    if (start == MAP_FAILED) return std::nullopt;
    return KeptBytes{{static_cast<const std::byte*>(start), size},
                     std::shared_ptr<void>(start, [size](void* mapping) { munmap(mapping, size); })};
}

bool IsFileOrFolderInUse(const std::string& path) {
    if (std::set<std::string> entries; IsDirectory(path))
        return ListFolder(path, entries) && std::ranges::any_of(entries, IsFileOrFolderInUse);
    File file;
    return IsRegularFile(path) && !(file.Open(path, FileMode::Read) && file.Lock(FileLock::Exclusive));
}

int64_t GetFileSize(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(MakeAbsolutePath(path), error);
    return error ? 0 : static_cast<int64_t>(size);
}

bool ReadWholeFileToString(std::string& content, const std::string& path) {
    File file;
    if (!IsRegularFile(path) || !file.Open(path, FileMode::Read, true)) return false;
    std::string bytes(static_cast<size_t>(GetFileSize(path)), '\0');
    if (file.Read(0, bytes.data(), bytes.size()) != bytes.size()) return false;
    content = std::move(bytes);
    return true;
}

bool ReadFileHead(const std::string& path, void* buffer, size_t size) {
    File file;
    return file.Open(path, FileMode::Read, true) && file.Read(0, buffer, size) == size;
}

/// Another program may be writing the same file.
static std::string GetTemporaryPath(const std::string& target, pid_t process) {
    return target + "." + std::to_string(process) + ".tmp";
}

static void RemoveAbandonedFiles(const std::string& target) {
    std::error_code error;
    std::filesystem::directory_iterator entry(GetParentPath(target), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const std::string path = entry->path();
        if (!path.starts_with(target + ".")) continue;
        const pid_t process = ParseInt(path.substr(target.size() + 1));
        if (process <= 0 || path != GetTemporaryPath(target, process)) continue;
        if (kill(process, 0) != 0 && errno == ESRCH) RemovePath(path);
    }
}

bool WriteBufferToNewFile(const void* buffer, size_t size, const std::string& path) {
    std::error_code error;
    std::string target = MakeAbsolutePath(path);
    if (IsRegularFile(target)) target = std::filesystem::canonical(target, error); // a link stays, and leads to it
    if (error) return false;
    RemoveAbandonedFiles(target);
    const std::string temporaryPath = GetTemporaryPath(target, getpid());
    File file;
    if (!file.Open(temporaryPath, FileMode::Write)) return false;
    const bool isWritten = file.Append(buffer, size) && file.Flush();
    if (isWritten) std::filesystem::rename(temporaryPath, target, error);
    if (isWritten && !error) return true;
    RemovePath(temporaryPath);
    return false;
}

bool IsDirectory(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_directory(MakeAbsolutePath(path), error);
}

bool IsRegularFile(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_regular_file(MakeAbsolutePath(path), error);
}

bool CreateDirectory(const std::string& path) {
    std::error_code error;
    std::filesystem::create_directory(MakeAbsolutePath(path), error);
    return IsDirectory(path);
}

bool MakeDirectoryTree(const std::string& path) {
    std::error_code error;
    std::filesystem::create_directories(MakeAbsolutePath(path), error);
    return IsDirectory(path);
}

bool IsIgnoredFileName(std::string_view name) {
    return name.empty() || name.starts_with('.') || name.ends_with('~') || CompareNoCase(name, "cvs") == 0 ||
           (name.size() >= 4 && CompareNoCase(name.substr(name.size() - 4), ".tmp") == 0);
}

bool ListFolder(const std::string& path, std::set<std::string>& entries) {
    std::error_code error;
    std::filesystem::directory_iterator entry(MakeAbsolutePath(path), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (!IsIgnoredFileName(name)) entries.insert(JoinPath(path, name));
    }
    return !error;
}

bool RemovePath(const std::string& path) {
    std::error_code error;
    return std::filesystem::remove_all(MakeAbsolutePath(path), error) > 0 && !error;
}

} // namespace Nuvak
