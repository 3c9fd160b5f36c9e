#include "Platform/HttpClient.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/Text.h"

#include <curl/curl.h>

#include <algorithm>
#include <utility>

namespace Nuvak {

namespace {

constexpr long kMostRedirects = 8;
constexpr long kSecondsToConnect = 15, kSecondsOfSilence = 30;
constexpr long kBufferSize = 128 << 10;
constexpr size_t kLargestHeaders = 64 << 10;
/// How long a silent request takes to notice that it is overdue, or that nobody wants it any more.
constexpr int kLongestWaitMilliseconds = 50;

HttpClient* s_Client = nullptr;

bool HasLineBreak(const std::string& text) { return text.find_first_of("\r\n\0", 0, 3) != text.npos; }

/// Empty when the request can be made.
std::string FindFault(const HttpRequest& request) {
    if (request.url.empty() || HasLineBreak(request.url)) return "The address is empty or malformed";
    for (const auto& [name, value] : request.headers)
        if (HasLineBreak(name) || HasLineBreak(value)) return "A header field has a line break in it";
    return {};
}

} // namespace

/// One request, from the moment the thread takes it.
class HttpClient::Transfer {
public:
    Transfer(HttpRequest request, std::weak_ptr<HttpReceiver> receiver)
        : m_Request(std::move(request)), m_Receiver(std::move(receiver)),
          m_Deadline(MonotonicSeconds() + m_Request.timeout) {}
    ~Transfer() {
        if (m_Handle) curl_multi_remove_handle(m_Multi, m_Handle);
        curl_easy_cleanup(m_Handle);
        curl_slist_free_all(m_Headers);
    }

    void Begin(CURLM* multi) {
        m_Multi = multi;
        m_Handle = curl_easy_init();
        if (!m_Handle) return End(CURLE_OUT_OF_MEMORY);
        SetOptions();
        if (!m_Request.body.empty()) SetBody();
        if (curl_multi_add_handle(multi, m_Handle) != CURLM_OK) End(CURLE_FAILED_INIT);
    }

    static Transfer& Of(CURL* handle) {
        Transfer* transfer = nullptr;
        curl_easy_getinfo(handle, CURLINFO_PRIVATE, &transfer);
        return *transfer;
    }

    void End(CURLcode result) {
        if (result == CURLE_OK) TellResponse();
        const char* const error = result == CURLE_OK ? "" : m_Error[0] ? m_Error : curl_easy_strerror(result);
        if (const auto receiver = std::exchange(m_Receiver, {}).lock()) receiver->OnEnd(error);
    }

    /// Ends it when it is overdue.
    bool IsOver() {
        if (MonotonicSeconds() > m_Deadline) End(CURLE_OPERATION_TIMEDOUT);
        const auto receiver = m_Receiver.lock();
        return !receiver || !receiver->WantsMore();
    }

private:
    template <class Value> void Set(CURLoption option, Value value) { curl_easy_setopt(m_Handle, option, value); }

    void SetOptions() {
        Set(CURLOPT_URL, m_Request.url.c_str());
        Set(CURLOPT_PROTOCOLS_STR, "http,https,file");
        Set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        Set(CURLOPT_FOLLOWLOCATION, 1L);
        Set(CURLOPT_MAXREDIRS, kMostRedirects);
        Set(CURLOPT_HTTPAUTH, CURLAUTH_BASIC | CURLAUTH_DIGEST); // with a choice, it waits to be asked for a password
        Set(CURLOPT_FAILONERROR, 1L);
        Set(CURLOPT_CONNECTTIMEOUT, kSecondsToConnect);
        Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        Set(CURLOPT_LOW_SPEED_TIME, kSecondsOfSilence);
        Set(CURLOPT_NOSIGNAL, 1L);
        Set(CURLOPT_QUICK_EXIT, 1L); // a name server that doesn't answer holds up neither other requests nor the end
        Set(CURLOPT_BUFFERSIZE, kBufferSize);
        Set(CURLOPT_ERRORBUFFER, m_Error);
        Set(CURLOPT_PRIVATE, this);
        Set(CURLOPT_HEADERDATA, this);
        Set(
            CURLOPT_HEADERFUNCTION, +[](char* line, size_t, size_t size, void* self) -> size_t {
                return static_cast<Transfer*>(self)->NoteHeader({line, size}) ? size : 0;
            });
        Set(CURLOPT_WRITEDATA, this);
        Set(
            CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t, size_t count, void* self) -> size_t {
                return static_cast<Transfer*>(self)->Deliver({bytes, count}) ? count : 0;
            });
    }

    void SetBody() {
        m_Headers = curl_slist_append(m_Headers, "Expect:"); // the body goes at once
        for (const auto& [name, value] : m_Request.headers)
            if (CompareNoCase(name, "Content-Length") != 0)
                m_Headers = curl_slist_append(m_Headers, (name + ": " + value).c_str());
        Set(CURLOPT_HTTPHEADER, m_Headers);
        Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(m_Request.body.size()));
        Set(CURLOPT_POSTFIELDS, m_Request.body.data());
    }

    /// False when there are too many.
    bool NoteHeader(std::string_view line) {
        constexpr std::string_view kEndOfHeaders = "\r\n";
        if (line.starts_with("HTTP/"))
            m_ResponseHeaders.clear(); // those of a redirect
        else if (line != kEndOfHeaders)
            m_ResponseHeaders += line;
        return m_ResponseHeaders.size() <= kLargestHeaders;
    }

    void TellResponse() {
        const auto receiver = m_Receiver.lock();
        if (!receiver || std::exchange(m_HasResponse, true)) return;
        curl_off_t size = 0;
        curl_easy_getinfo(m_Handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
        receiver->OnResponse(static_cast<size_t>(std::max<curl_off_t>(size, 0)), std::move(m_ResponseHeaders));
    }

    bool Deliver(std::string_view bytes) {
        TellResponse();
        const auto receiver = m_Receiver.lock();
        if (!receiver) return false;
        receiver->OnData(bytes);
        return receiver->WantsMore();
    }

    const HttpRequest m_Request;
    std::weak_ptr<HttpReceiver> m_Receiver; // until it has heard of the end
    const double m_Deadline;
    std::string m_ResponseHeaders;
    bool m_HasResponse = false;

    CURLM* m_Multi = nullptr;
    CURL* m_Handle = nullptr;
    curl_slist* m_Headers = nullptr;
    char m_Error[CURL_ERROR_SIZE] = {};
};

HttpClient::HttpClient() { s_Client = this; }

HttpClient::~HttpClient() {
    s_Client = nullptr;
    if (!m_Multi) return;
    {
        const std::scoped_lock lock(m_Mutex);
        m_Thread.RequestQuit();
    }
    m_Changed.notify_all();
    curl_multi_wakeup(m_Multi);
    m_Thread.Join();
    curl_multi_cleanup(m_Multi);
}

void HttpClient::Start(HttpRequest request, const std::shared_ptr<HttpReceiver>& receiver) {
    if (std::string fault = FindFault(request); !fault.empty()) return receiver->OnEnd(std::move(fault));
    if (!m_Multi && curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK) m_Multi = curl_multi_init();
    if (!m_Multi || !(m_Thread.IsRunning() || m_Thread.Run([this] { Run(); })))
        return receiver->OnEnd(curl_easy_strerror(CURLE_FAILED_INIT));
    {
        const std::scoped_lock lock(m_Mutex);
        m_New.push_back(std::make_unique<Transfer>(std::move(request), receiver));
        m_IsIdle = false;
    }
    m_Changed.notify_all();
    curl_multi_wakeup(m_Multi);
}

void HttpClient::WaitUntilIdle() {
    std::unique_lock lock(m_Mutex);
    m_Changed.wait(lock, [this] { return m_IsIdle; });
}

void HttpClient::Run() {
    std::vector<std::unique_ptr<Transfer>> running;
    while (TakeNewTransfers(running)) {
        int count = 0;
        curl_multi_perform(m_Multi, &count);
        while (const CURLMsg* message = curl_multi_info_read(m_Multi, &count))
            Transfer::Of(message->easy_handle).End(message->data.result);
        std::erase_if(running, [](const auto& transfer) { return transfer->IsOver(); });
        if (!running.empty()) curl_multi_poll(m_Multi, nullptr, 0, kLongestWaitMilliseconds, nullptr);
    }
}

bool HttpClient::TakeNewTransfers(std::vector<std::unique_ptr<Transfer>>& running) {
    std::unique_lock lock(m_Mutex);
    if (running.empty() && m_New.empty()) {
        m_IsIdle = true;
        m_Changed.notify_all();
        m_Changed.wait(lock, [this] { return !m_New.empty() || m_Thread.IsQuitRequested(); });
    }
    auto taken = std::exchange(m_New, {});
    lock.unlock();
    for (auto& transfer : taken) running.emplace_back(std::move(transfer))->Begin(m_Multi);
    return !m_Thread.IsQuitRequested();
}

HttpClient& GetHttpClient() {
    assert(s_Client);
    return *s_Client;
}

} // namespace Nuvak
