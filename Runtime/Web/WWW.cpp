#include "Runtime/Web/WWW.h"

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Scripting/Coroutine.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/WebAddress.h"
#include "Runtime/Web/Download.h"
#include "Runtime/Web/WWWPostForm.h"

#include <limits>

namespace Nuvak {

WWW::WWW(const std::string& url, WWWLimits limits) : WWW(url, {}, {}, limits) {}

WWW::WWW(const std::string& url, const WWWPostForm& form, WWWLimits limits)
    : WWW(url, form.GetBody(), {{"Content-Type", form.GetContentType()}}, limits) {}

WWW::WWW(const std::string& url, std::string body, std::map<std::string, std::string> headers, WWWLimits limits)
    : m_Download(std::make_shared<Download>(url, limits.size)) {
    GetHttpClient().Start({url, std::move(body), std::move(headers), limits.seconds}, m_Download);
}

WWW WWW::LoadFromCacheOrDownload(const std::string& url, int version, WWWLimits limits) {
    const CachePlace place = {GetDownloadCache().GetRoot(), RemoveCredentials(url), version};
    const auto download = std::make_shared<Download>(url, limits.size, place);
    if (auto files = place.folder->OpenEntry(place.GetEntryPath()))
        download->FinishFromCache(std::move(*files));
    else
        GetHttpClient().Start({.url = url, .timeout = limits.seconds}, download);
    return WWW(download);
}

bool WWW::IsDone() const { return m_Download->IsDone(); }
std::string WWW::GetError() const { return m_Download->GetState().error; }
void WWW::Cancel() const { m_Download->Cancel(); }
void WWW::StopAndLoadWebStream() const { m_Download->StopAndLoadWebStream(); }
const std::string& WWW::GetUrl() const { return m_Download->GetUrl(); }
std::string WWW::GetResponseHeaders() const { return m_Download->GetResponseHeaders(); }
float WWW::GetUploadProgress() const { return m_Download->GetState().hasResponse ? 1 : 0; }

float WWW::GetProgress() const {
    const Download::State state = m_Download->GetState();
    if (state.isFinished && state.error.empty()) return 1;
    return state.expectedSize > 0 ? static_cast<float>(state.size) / static_cast<float>(state.expectedSize) : 0;
}

double WWW::GetETA() const {
    constexpr double kShortestMeasure = 0.1;
    const Download::State state = m_Download->GetState();
    if (state.isFinished) return 0;
    if (state.size == 0) return std::numeric_limits<double>::infinity();
    const double seconds = std::max(MonotonicSeconds() - m_Download->GetStartTime(), kShortestMeasure);
    const size_t remaining = state.expectedSize - std::min(state.size, state.expectedSize);
    return seconds * static_cast<double>(remaining) / static_cast<double>(state.size);
}

std::shared_ptr<const Download> WWW::GetDownload() const {
    if (!m_Download->IsCached()) return m_Download;
    ReportMessage("WWWCached data can only be accessed using the assetBundle property!");
    return nullptr;
}

std::span<const uint8_t> WWW::GetBytes() const {
    const std::string_view bytes = GetDownload() ? m_Download->GetBytes() : std::string_view();
    return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

std::string_view WWW::GetText() const {
    if (!IsDone()) throw ScriptException("The text of a web request can't be read before the request is done.");
    return GetDownload() ? m_Download->GetBytes() : std::string_view();
}

Texture2D* WWW::GetTexture() const {
    auto* texture = CreateObject<Texture2D>();
    texture->LoadImage(GetBytes());
    texture->Awake(kAwakeInstantiated);
    return texture;
}

Checked<AssetBundle> WWW::GetAssetBundle() const {
    AssetBundleCreateRequest& request = m_Download->GetBundleRequest();
    if (IsDone() && GetError().empty()) request.Open(m_Download->GetUnpackedFiles());
    AssetBundle* bundle = request.GetAssetBundle();
    if (!bundle) ReportMessage("The request for '" + GetUrl() + "' has no asset bundle.");
    return bundle;
}

void WaitFor(RunningCoroutine& coroutine, const WWW& request) {
    coroutine.ContinueWhen([request] { return request.IsDone(); });
}

} // namespace Nuvak
