// What a web request has brought so far. The HTTP client's thread fills it; the main thread and the sound's read it.
#pragma once

#include "Platform/HttpClient.h"
#include "Runtime/Web/AssetBundle.h"
#include "Runtime/Web/NuvakWebStream.h"

#include <optional>

namespace Nuvak {

class Download final : public HttpReceiver {
public:
    struct State {
        bool hasResponse = false;
        bool isFinished = false; ///< no more bytes come
        size_t size = 0;
        size_t expectedSize = 0; ///< 0 while it isn't known
        std::string error;
    };

    /// With a place in the cache, a packed file is unpacked into that.
    Download(const std::string& url, size_t largestSize, std::optional<CachePlace> cachePlace = {});
    /// Ends it with files that the cache had.
    void FinishFromCache(std::vector<UnpackedFile> files);

    const std::string& GetUrl() const { return m_Url; }
    double GetStartTime() const { return m_StartTime; }
    bool IsCached() const { return m_CachePlace.has_value(); }

    State GetState() const;
    std::string GetResponseHeaders() const;
    bool IsDone() const;
    void Cancel();
    /// Of the main thread.
    void StopAndLoadWebStream();
    /// Empty unless it has finished well.
    std::string_view GetBytes() const;
    /// Copies what is there from a position on, and says how much that was.
    size_t Read(size_t position, void* buffer, size_t size) const;
    /// Those that are complete.
    std::vector<UnpackedFile> GetUnpackedFiles() const;
    /// Of the main thread.
    AssetBundleCreateRequest& GetBundleRequest() { return m_BundleRequest; }

    void OnResponse(size_t expectedSize, std::string headers) override;
    void OnData(std::string_view bytes) override;
    void OnEnd(std::string error) override;
    bool WantsMore() const override;

private:
    // With the mutex held.
    State GetStateOfBoth() const;
    void Append(std::string_view bytes);
    void LookForHeader(bool isAllThere);
    void Fail(std::string error);

    const std::string m_Url;
    const size_t m_LargestSize;
    const std::optional<CachePlace> m_CachePlace;
    const double m_StartTime;
    AssetBundleCreateRequest m_BundleRequest;

    mutable std::mutex m_Mutex;
    State m_State;
    std::string m_ResponseHeaders;
    std::string m_Bytes;
    bool m_IsHeaderExamined = false;
    std::unique_ptr<NuvakWebStream> m_Stream; // when the answer is a packed file
    std::vector<UnpackedFile> m_CachedFiles;
};

} // namespace Nuvak
