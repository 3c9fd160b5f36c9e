#include "Tests/Runtime/NetworkKit/TestLine.h"

#include <map>
#include <random>
#include <stdexcept>

#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

using Clock = std::chrono::steady_clock;

static sockaddr_in MakeSocketAddress(int port) {
    return {AF_INET, htons(static_cast<uint16_t>(port)), {htonl(INADDR_LOOPBACK)}, {}};
}

TestLine::TestLine(int serverPort, LineQuality quality)
    : m_Socket(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)), m_ServerPort(serverPort), m_ToServer(quality),
      m_ToClient(quality) {
    sockaddr_in address = MakeSocketAddress(0);
    socklen_t size = sizeof address;
    if (bind(m_Socket, reinterpret_cast<sockaddr*>(&address), size) != 0) throw std::runtime_error("No free port");
    getsockname(m_Socket, reinterpret_cast<sockaddr*>(&address), &size);
    m_Port = ntohs(address.sin_port);
    m_Thread = std::jthread([this](std::stop_token stop) { Run(stop); });
}

TestLine::~TestLine() {
    m_Thread = {};
    close(m_Socket);
}

void TestLine::SetQuality(LineQuality toServer, LineQuality toClient) {
    const std::lock_guard lock(m_Mutex);
    m_ToServer = toServer;
    m_ToClient = toClient;
}

std::string TestLine::GetHeard() {
    const std::lock_guard lock(m_Mutex);
    return m_Heard;
}

void TestLine::Run(std::stop_token stop) {
    std::multimap<Clock::time_point, std::string> toServer, toClient; // by the time at which each goes on
    std::mt19937 random(1);
    int clientPort = 0;
    const auto passOn = [&](auto& held, const LineQuality& quality, int port) {
        const sockaddr_in to = MakeSocketAddress(port);
        for (; !held.empty() && !quality.isPaused && held.begin()->first <= Clock::now(); held.erase(held.begin())) {
            const std::string& bytes = held.begin()->second;
            sendto(m_Socket, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
        }
    };
    while (!stop.stop_requested()) {
        pollfd waiting = {m_Socket, POLLIN, 0};
        const bool hasCome = poll(&waiting, 1, 3) > 0;
        const std::lock_guard lock(m_Mutex);
        char buffer[2048];
        sockaddr_in from;
        socklen_t size = sizeof from;
        const ssize_t length =
            hasCome ? recvfrom(m_Socket, buffer, sizeof buffer, 0, reinterpret_cast<sockaddr*>(&from), &size) : 0;
        if (length > 0) {
            const std::string bytes(buffer, static_cast<size_t>(length));
            m_Heard += bytes;
            const bool isOfServer = ntohs(from.sin_port) == m_ServerPort;
            if (!isOfServer) clientPort = ntohs(from.sin_port);
            const LineQuality& quality = isOfServer ? m_ToClient : m_ToServer;
            const std::chrono::milliseconds extra(random() % (quality.jitter.count() + 1));
            if (!std::bernoulli_distribution(quality.loss)(random))
                (isOfServer ? toClient : toServer).emplace(Clock::now() + quality.delay + extra, bytes);
        }
        passOn(toServer, m_ToServer, m_ServerPort);
        passOn(toClient, m_ToClient, clientPort);
    }
}
