// Fetches addresses on a thread of its own, any number at a time, so that no frame waits for the network. The thread
// starts with the first request; before that the client has opened nothing.
//
// Certificates are checked. A redirect leads to http and https only, and the name and password of an address go to its
// own scheme, host and port alone. A status of 400 or more is an error.
#pragma once

#include "Runtime/Utilities/Thread.h"

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

struct HttpRequest {
    std::string url;                                 ///< http, https or file
    std::string body = {};                           ///< posted, unless it is empty
    std::map<std::string, std::string> headers = {}; ///< sent with a body only
    double timeout = 600;                            ///< seconds of the platform's clock for all of it
};

/// Hears how a request goes, on the client's thread. The request is given up when its receiver is gone.
class HttpReceiver {
public:
    virtual ~HttpReceiver() = default;

    /// Before the first data. 0 when the server names no size. The headers are as they came, a line each.
    virtual void OnResponse(size_t expectedSize, std::string headers) = 0;
    virtual void OnData(std::string_view bytes) = 0;
    /// Empty when all went well.
    virtual void OnEnd(std::string error) = 0;
    /// False gives the request up.
    virtual bool WantsMore() const = 0;
};

class HttpClient {
public:
    /// The client is that of the process until it ends.
    HttpClient();
    /// Gives up what still runs.
    ~HttpClient();

    /// A request that can't be made ends inside this call.
    void Start(HttpRequest request, const std::shared_ptr<HttpReceiver>& receiver);
    /// Returns when no request runs. For tests: frames never wait.
    void WaitUntilIdle();

private:
    class Transfer;

    void Run();
    /// Waits while there is nothing to do. False when the client ends.
    bool TakeNewTransfers(std::vector<std::unique_ptr<Transfer>>& running);

    std::mutex m_Mutex;
    std::condition_variable m_Changed;
    std::vector<std::unique_ptr<Transfer>> m_New;
    bool m_IsIdle = true;
    void* m_Multi = nullptr; // the library's set of transfers
    Thread m_Thread;
};

/// While a player runs.
HttpClient& GetHttpClient();

} // namespace Nuvak
