#include "Runtime/Web/Download.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/WebAddress.h"

namespace Nuvak {

static constexpr const char* kTooLarge = "The answer is larger than the request allows";

Download::Download(const std::string& url, size_t largestSize, std::optional<CachePlace> cachePlace)
    : m_Url(RemoveCredentials(url)), m_LargestSize(largestSize), m_CachePlace(std::move(cachePlace)),
      m_StartTime(MonotonicSeconds()) {}

void Download::FinishFromCache(std::vector<UnpackedFile> files) {
    const std::scoped_lock lock(m_Mutex);
    m_CachedFiles = std::move(files);
    m_State.hasResponse = m_State.isFinished = true;
}

Download::State Download::GetState() const {
    const std::scoped_lock lock(m_Mutex);
    return GetStateOfBoth();
}

std::string Download::GetResponseHeaders() const {
    const std::scoped_lock lock(m_Mutex);
    return m_ResponseHeaders;
}

/// An error of the unpacking ends the download too.
Download::State Download::GetStateOfBoth() const {
    State state = m_State;
    if (m_Stream && state.error.empty()) state.error = m_Stream->GetError();
    state.isFinished |= !state.error.empty();
    return state;
}

bool Download::IsDone() const {
    const std::scoped_lock lock(m_Mutex);
    const State state = GetStateOfBoth();
    return m_Stream && state.error.empty() ? m_Stream->CanStart() : state.isFinished;
}

bool Download::WantsMore() const { return !GetState().isFinished; }

void Download::Cancel() {
    const std::scoped_lock lock(m_Mutex);
    if (!m_State.isFinished) Fail("The request was cancelled");
}

void Download::StopAndLoadWebStream() {
    std::unique_lock lock(m_Mutex);
    if (!m_Stream) return;
    lock.unlock(); // the stream stays, and other requests aren't to wait for this one
    OnEnd("");
    m_Stream->StopAndLoad();
}

std::string_view Download::GetBytes() const {
    const std::scoped_lock lock(m_Mutex);
    return m_State.isFinished && GetStateOfBoth().error.empty() ? m_Bytes : std::string_view();
}

size_t Download::Read(size_t position, void* buffer, size_t size) const {
    const std::scoped_lock lock(m_Mutex);
    return position < m_Bytes.size() ? m_Bytes.copy(static_cast<char*>(buffer), size, position) : 0;
}

std::vector<UnpackedFile> Download::GetUnpackedFiles() const {
    const std::scoped_lock lock(m_Mutex);
    return m_Stream ? m_Stream->GetFiles() : m_CachedFiles;
}

void Download::OnResponse(size_t expectedSize, std::string headers) {
    const std::scoped_lock lock(m_Mutex);
    if (m_State.isFinished) return;
    m_State.hasResponse = true;
    m_State.expectedSize = expectedSize;
    m_ResponseHeaders = std::move(headers);
    if (expectedSize > m_LargestSize) Fail(kTooLarge);
}

void Download::OnData(std::string_view bytes) {
    const std::scoped_lock lock(m_Mutex);
    if (m_State.isFinished) return;
    if (bytes.size() > m_LargestSize - m_State.size) return Fail(kTooLarge);
    try {
        Append(bytes);
    } catch (const std::bad_alloc&) {
        ReportMessage(kWWWOutOfMemory);
        Fail(kWWWOutOfMemory);
    }
}

void Download::Append(std::string_view bytes) {
    if (!IsCached()) m_Bytes.reserve(m_State.expectedSize);
    if (!IsCached() || !m_IsHeaderExamined) m_Bytes += bytes;
    m_State.size += bytes.size();
    if (m_Stream)
        m_Stream->FeedData(bytes, false);
    else
        LookForHeader(false);
}

void Download::LookForHeader(bool isAllThere) {
    if (m_IsHeaderExamined) return;
    CompressedFileHeader header;
    const std::string_view head = std::string_view(m_Bytes).substr(0, CompressedFileHeader::kLargestSize);
    const auto result = CompressedFileStream::ParseHeader(header, head);
    const bool isIncomplete = result == CompressedFileStream::kIncomplete;
    if (isIncomplete && !isAllThere && head.size() < CompressedFileHeader::kLargestSize) return;

    m_IsHeaderExamined = true;
    if (result != CompressedFileStream::kParsed) {
        const bool isCutShort = isIncomplete && head.starts_with(CompressedFileHeader::kMagic);
        if (isCutShort || IsCached()) Fail("Invalid Nuvak Web File (Can't parse header).");
        return;
    }
    m_Stream = std::make_unique<NuvakWebStream>(header, m_LargestSize, m_CachePlace);
    m_Stream->FeedData(std::string_view(m_Bytes).substr(header.headerSize), false);
}

void Download::OnEnd(std::string error) {
    const std::scoped_lock lock(m_Mutex);
    if (m_State.isFinished) return;
    if (!error.empty()) return Fail(std::move(error));
    LookForHeader(true);
    if (m_Stream) m_Stream->FeedData({}, true);
    m_State.hasResponse = m_State.isFinished = true;
    m_State.expectedSize = m_State.size;
}

void Download::Fail(std::string error) {
    m_State.error = GetStateOfBoth().error; // the first one counts
    if (m_State.error.empty()) m_State.error = std::move(error);
    m_State.isFinished = true;
}

} // namespace Nuvak
