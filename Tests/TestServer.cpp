#include "Tests/TestServer.h"

#include <httplib.h>

using namespace Nuvak;

// That library is built without the thread sanitiser, which therefore can't see its threads wait for its statics.
extern "C" const char* __tsan_default_suppressions() { return "race:libcpp-httplib.so"; }

namespace {

std::unique_ptr<httplib::Server> MakeSelfSignedServer() {
    const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    const std::unique_ptr<X509, void (*)(X509*)> certificate(X509_new(), X509_free);
    X509_NAME* name = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>("127.0.0.1"), -1, -1, 0);
    X509_set_issuer_name(certificate.get(), name);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    return std::make_unique<httplib::SSLServer>(certificate.get(), key.get());
}

/// From 0.27 on, the library keeps the fields of a form apart from its files.
template <class Request> void ReadForm(const Request& from, TestServer::Texts& values) {
    const auto read = [&](const auto& fields) {
        for (const auto& [name, field] : fields) values[name] = field.content;
    };
    if constexpr (requires { from.form; }) {
        read(from.form.fields);
        read(from.form.files);
    } else {
        read(from.files);
    }
}

TestServer::Request Convert(const httplib::Request& from) {
    TestServer::Request request = {from.method,
                                   from.path,
                                   from.body,
                                   {from.headers.begin(), from.headers.end()},
                                   {from.params.begin(), from.params.end()}};
    ReadForm(from, request.values);
    return request;
}

void Convert(const TestServer::Answer& answer, httplib::Response& response) {
    constexpr const char* kType = "application/octet-stream";
    response.status = answer.status;
    for (const auto& [name, value] : answer.headers) response.set_header(name, value);
    if (!answer.stream) return response.set_content(answer.body, kType);

    const auto send = [stream = answer.stream](httplib::DataSink& sink) {
        stream([&](std::string_view bytes) { return sink.write(bytes.data(), bytes.size()); });
    };
    if (answer.claimedSize > 0)
        response.set_content_provider(answer.claimedSize, kType, [send](size_t, size_t, httplib::DataSink& sink) {
            send(sink);
            return false; // no second call, even when it has sent less than it claimed
        });
    else
        response.set_chunked_content_provider(kType, [send](size_t, httplib::DataSink& sink) {
            send(sink);
            sink.done();
            return true;
        });
}

} // namespace

struct TestServer::Inside {
    std::unique_ptr<httplib::Server> server;
    std::string address;
    std::thread thread;

    std::mutex mutex;
    std::map<std::string, Handler> handlers;
    std::function<Answer(Answer)> change = [](Answer answer) { return answer; };
    std::vector<Request> requests;
    std::condition_variable released;
    bool isReleased = false;

    Answer Respond(const Request& request) {
        const std::scoped_lock lock(mutex);
        requests.push_back(request);
        auto handler = handlers.find(request.path);
        if (handler == handlers.end()) handler = handlers.find(request.path.substr(0, request.path.rfind('/') + 1));
        return change(handler == handlers.end() ? Answer{.status = 404, .body = "Not here"} : handler->second(request));
    }
};

TestServer::TestServer(Kind kind) : m_Inside(std::make_unique<Inside>()) {
    if (!getenv("no_proxy")) setenv("no_proxy", "127.0.0.1", false);
    m_Inside->server = kind == kPlain ? std::make_unique<httplib::Server>() : MakeSelfSignedServer();
    httplib::Server& server = *m_Inside->server;
    const auto respond = [this](const httplib::Request& request, httplib::Response& response) {
        Convert(m_Inside->Respond(Convert(request)), response);
    };
    server.Get(".*", respond).Post(".*", respond).set_tcp_nodelay(true);
    server.set_keep_alive_max_count(1); // or stopping waits for idle connections
    m_Inside->address = (kind == kPlain ? "http" : "https") + std::string("://127.0.0.1:") +
                        std::to_string(server.bind_to_any_port("127.0.0.1"));
    m_Inside->thread = std::thread([&server] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::yield(); // before that it can't be stopped
}

TestServer::~TestServer() { Stop(); }

void TestServer::Stop() {
    if (!m_Inside->thread.joinable()) return;
    Release();
    m_Inside->server->stop();
    m_Inside->thread.join();
}

std::string TestServer::GetAddress() const { return m_Inside->address; }

void TestServer::Handle(const std::string& path, Handler handler) {
    const std::scoped_lock lock(m_Inside->mutex);
    m_Inside->handlers[path] = std::move(handler);
}

void TestServer::Serve(const std::string& path, Answer answer) {
    Handle(path, [answer = std::move(answer)](const Request&) { return answer; });
}

void TestServer::Change(std::function<Answer(Answer)> change) {
    const std::scoped_lock lock(m_Inside->mutex);
    m_Inside->change = std::move(change);
}

std::vector<TestServer::Request> TestServer::GetRequests() const {
    const std::scoped_lock lock(m_Inside->mutex);
    return m_Inside->requests;
}

int TestServer::CountRequests(std::string_view path) const {
    return static_cast<int>(std::ranges::count(GetRequests(), path, &Request::path));
}

void TestServer::WaitForRelease() {
    std::unique_lock lock(m_Inside->mutex);
    m_Inside->released.wait(lock, [this] { return m_Inside->isReleased; });
}

void TestServer::Release() {
    const std::scoped_lock lock(m_Inside->mutex);
    m_Inside->isReleased = true;
    m_Inside->released.notify_all();
}

TestServer::Answer TestServer::HoldBack(std::string body, size_t beginning) {
    const auto stream = [this, body, beginning](const Send& send) {
        send(std::string_view(body).substr(0, beginning));
        WaitForRelease();
        send(std::string_view(body).substr(beginning));
    };
    return {.stream = stream, .claimedSize = body.size()};
}
