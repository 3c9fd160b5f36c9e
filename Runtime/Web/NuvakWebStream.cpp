#include "Runtime/Web/NuvakWebStream.h"

namespace Nuvak {

static size_t GetSizeBeforeStart(const CompressedFileHeader& header) {
    return header.entries.empty() ? SIZE_MAX : header.entries[std::max(header.entriesBeforeStart, 1u) - 1].end;
}

static std::unique_ptr<CompressedFileStream> MakeDecompressor(size_t largestSize,
                                                              const std::optional<CachePlace>& place) {
    const bool hasCache = place && !place->GetEntryPath().empty();
    if (hasCache) return std::make_unique<CompressedFileStreamDiskCache>(largestSize, *place);
    return std::make_unique<CompressedFileStreamMemory>(largestSize);
}

NuvakWebStream::NuvakWebStream(const CompressedFileHeader& header, size_t largestSize,
                               const std::optional<CachePlace>& place)
    : m_SizeBeforeStart(GetSizeBeforeStart(header)) {
    const auto run = [=, this] {
        try {
            DecompressionThread(*MakeDecompressor(largestSize, place));
        } catch (const UnpackError& error) {
            SetError(error.what());
        } catch (const std::bad_alloc&) {
            SetError(kWWWOutOfMemory);
        }
    };
    if (!m_Thread.Run(run)) SetError(kWWWOutOfMemory);
}

NuvakWebStream::~NuvakWebStream() {
    m_Thread.RequestQuit();
    StopAndLoad();
}

void NuvakWebStream::StopAndLoad() {
    FeedData({}, true);
    m_Thread.Join();
}

void NuvakWebStream::FeedData(std::string_view bytes, bool isLast) {
    const std::scoped_lock lock(m_Mutex);
    m_WaitingBytes += bytes;
    m_IsDownloadComplete |= isLast;
    m_Fed.notify_one();
}

void NuvakWebStream::DecompressionThread(CompressedFileStream& decompressor) {
    for (std::string bytes; TakeWaitingBytes(bytes);)
        for (std::string_view input = bytes; !m_Thread.IsQuitRequested() && decompressor.Feed(input);)
            Publish(decompressor,
                    decompressor.GetDecompressedSize() >= m_SizeBeforeStart && !decompressor.GetFiles().empty());
    if (m_Thread.IsQuitRequested()) return;
    decompressor.Finish();
    Publish(decompressor, true);
}

bool NuvakWebStream::TakeWaitingBytes(std::string& bytes) {
    std::unique_lock lock(m_Mutex);
    m_Fed.wait(lock, [this] { return !m_WaitingBytes.empty() || m_IsDownloadComplete; });
    bytes.clear();
    bytes.swap(m_WaitingBytes); // the two buffers take turns
    return !bytes.empty();
}

void NuvakWebStream::Publish(const CompressedFileStream& decompressor, bool canStart) {
    const std::scoped_lock lock(m_Mutex);
    const std::vector<UnpackedFile>& files = decompressor.GetFiles();
    m_Files.insert(m_Files.end(), files.begin() + std::ssize(m_Files), files.end());
    m_CanStart = canStart;
}

void NuvakWebStream::SetError(std::string error) {
    const std::scoped_lock lock(m_Mutex);
    m_Error = std::move(error);
}

bool NuvakWebStream::CanStart() const {
    const std::scoped_lock lock(m_Mutex);
    return m_CanStart;
}

std::string NuvakWebStream::GetError() const {
    const std::scoped_lock lock(m_Mutex);
    return m_Error;
}

std::vector<UnpackedFile> NuvakWebStream::GetFiles() const {
    const std::scoped_lock lock(m_Mutex);
    return m_Files;
}

} // namespace Nuvak
