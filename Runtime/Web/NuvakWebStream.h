// Unpacks a packed file on a thread of its own while it is being downloaded. Any thread may feed it and ask it.
#pragma once

#include "Runtime/Utilities/Thread.h"
#include "Runtime/Web/CompressedFileStream.h"

#include <condition_variable>
#include <mutex>
#include <optional>

namespace Nuvak {

inline constexpr const char* kWWWOutOfMemory = "WWW: out of memory";

class NuvakWebStream {
public:
    /// Into the cache when there is a place, else into memory.
    NuvakWebStream(const CompressedFileHeader& header, size_t largestSize, const std::optional<CachePlace>& place);
    /// Stops after the piece that it is unpacking. Nothing unfinished stays in the cache.
    ~NuvakWebStream();

    /// What follows the header, in pieces of any size.
    void FeedData(std::string_view bytes, bool isLast);
    /// Takes what has been fed for all there is, and waits until it is unpacked. For one thread only.
    void StopAndLoad();

    /// In memory, once the entries before the start are complete; in the cache, once all is there.
    bool CanStart() const;
    /// The first one; empty without any.
    std::string GetError() const;
    std::vector<UnpackedFile> GetFiles() const;

private:
    void DecompressionThread(CompressedFileStream& decompressor);
    /// Waits for bytes. False when no more come.
    bool TakeWaitingBytes(std::string& bytes);
    void Publish(const CompressedFileStream& decompressor, bool canStart);
    void SetError(std::string error);

    const size_t m_SizeBeforeStart;
    mutable std::mutex m_Mutex;
    std::condition_variable m_Fed;
    std::string m_WaitingBytes;
    bool m_IsDownloadComplete = false;
    bool m_CanStart = false;
    std::string m_Error;
    std::vector<UnpackedFile> m_Files;
    Thread m_Thread;
};

} // namespace Nuvak
