#include "Runtime/NetworkKit/Ping.h"

#include "Runtime/NetworkKit/NetworkMessages.h"
#include "Runtime/Utilities/LogReporter.h"

#include <array>

#include <arpa/inet.h>
#include <unistd.h>

namespace Nuvak {

namespace {

using EchoPacket = std::array<uint8_t, 64>;

EchoPacket MakeEchoRequest() {
    constexpr uint8_t kEchoRequest = 8;
    constexpr size_t kHeaderSize = 8;
    EchoPacket packet = {kEchoRequest};
    std::fill(packet.begin() + kHeaderSize, packet.end() - 1, 'X');

    uint32_t sum = 0; // RFC 1071
    for (size_t i = 0; i < packet.size(); i += 2) sum += packet[i] << 8 | packet[i + 1];
    while (sum > 0xFFFF) sum = (sum & 0xFFFF) + (sum >> 16);
    packet[2] = static_cast<uint8_t>(~sum >> 8);
    packet[3] = static_cast<uint8_t>(~sum);
    return packet;
}

int Fail(const char* what) {
    std::perror(what);
    return -1;
}

int Ping(const std::string& ip) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    if (inet_pton(AF_INET, ip.c_str(), &address.sin_addr) != 1) {
        ReportMessage("No IP present in PingTime structure.");
        return -1;
    }
    const int handle = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_ICMP);
    if (handle < 0) return Fail("Ping: Error creating socket");
    const bool isConnected = connect(handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    const int time = isConnected ? MeasureEcho(handle) : Fail("Ping: Error during connect");
    if (close(handle) != 0) Fail("Ping: Error closing socket");
    return time;
}

} // namespace

int MeasureEcho(int socket) {
    const timeval patience = {.tv_sec = 1, .tv_usec = 0};
    if (setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience) != 0)
        return Fail("Ping: Error setting socket options");

    EchoPacket packet = MakeEchoRequest();
    const uint64_t start = GetNetworkTime();
    if (send(socket, packet.data(), packet.size(), 0) != std::ssize(packet))
        return Fail("Ping: Error sending ICMP packet");
    const ssize_t received = recv(socket, packet.data(), packet.size(), 0);
    if (received < 0) return Fail("Ping: Error receiving ICMP packet response. Possibly a timeout.");
    if (received > 0) return static_cast<int>(GetNetworkTime() - start);
    ConsolePrintf("Ping: Nothing to receive\n");
    return -1;
}

std::shared_ptr<const PingTime> PingWorker::Queue(std::string ip) {
    return m_Queue.emplace_back(std::make_shared<PingTime>(std::move(ip)));
}

void PingWorker::Update() {
    if (m_Queue.empty() || m_Thread.IsRunning()) return;
    m_Thread.Join();
    const std::shared_ptr<PingTime> ping = std::move(m_Queue.front());
    m_Queue.pop_front();
    const auto measure = [ping] {
        ping->time = Ping(ping->ip);
        ping->isDone = true;
    };
    if (!m_Thread.Run(measure)) ping->isDone = true;
}

void PingWorker::Stop() {
    m_Thread.Join();
    for (const auto& ping : m_Queue) ping->isDone = true;
    m_Queue.clear();
}

} // namespace Nuvak
