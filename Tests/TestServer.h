// A web server on the loopback address that answers as the test says:
//
//     TestServer server;
//     server.Serve("/news", {.body = "Hello"});
//     const WWW request(server / "news");
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {
inline namespace Tests {

class TestServer {
public:
    using Texts = std::map<std::string, std::string>;
    struct Request {
        std::string method, path, body;
        Texts headers;
        Texts values; ///< of the query, or of the form
    };

    /// False once the client has gone.
    using Send = std::function<bool(std::string_view bytes)>;
    struct Answer {
        int status = 200;
        std::string body = {};
        Texts headers = {};
        /// Sends the body instead, as slowly as it likes, and of no named size unless there is a `claimedSize`.
        std::function<void(const Send&)> stream = {};
        size_t claimedSize = 0;
    };
    using Handler = std::function<Answer(const Request&)>;

    enum Kind { kPlain, kSelfSigned };
    explicit TestServer(Kind kind = kPlain);
    ~TestServer();

    std::string GetAddress() const;
    std::string operator/(const std::string& path) const { return GetAddress() + '/' + path; }

    /// A path that ends in '/' stands for all below it. Handlers run one at a time; other paths get the status 404.
    void Handle(const std::string& path, Handler handler);
    void Serve(const std::string& path, Answer answer);
    /// Every answer goes through this one last, in turn with the handlers.
    void Change(std::function<Answer(Answer)> change);
    /// So far.
    std::vector<Request> GetRequests() const;
    int CountRequests(std::string_view path) const;

    /// For a stream: returns after Release, or when the server stops.
    void WaitForRelease();
    void Release();
    /// An answer that sends its beginning, and the rest after Release.
    Answer HoldBack(std::string body, size_t beginning);
    /// Nobody answers at the address from now on.
    void Stop();

private:
    struct Inside;
    std::unique_ptr<Inside> m_Inside;
};

} // namespace Tests
} // namespace Nuvak
