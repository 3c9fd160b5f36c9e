// The other end of the wire, all on the loopback address: bare peers and small services.
#pragma once

#include "Runtime/NetworkKit/HostTable.h"
#include "Runtime/NetworkKit/NetworkPeer.h"

#include <functional>
#include <map>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// So long that no busy machine gets there.
inline constexpr NetworkPeer::Timeouts kPatience = {.connecting = 120, .silence = 120};

inline SystemAddress Loopback(int port) { return {0x7F000001, static_cast<uint16_t>(port)}; }

/// Runs `step` and all test peers until the condition holds. False after a minute.
bool PumpUntil(const std::function<bool()>& isDone, const std::function<void()>& step = {});

/// Keeps what it receives.
class TestPeer : public NetworkPeer {
public:
    explicit TestPeer(int maxIncomingConnections = 8);
    virtual ~TestPeer();
    static void PumpAll();

    SystemAddress GetAddress() const { return Loopback(GetPort()); }
    /// The first packet of an ID in the inbox, which it leaves.
    std::optional<NetworkPacket> Take(MessageID id);
    size_t Count(MessageID id) const;

    std::vector<NetworkPacket> inbox;
    bool isAsleep = false; ///< its machine doesn't answer

protected:
    virtual void Handle(const NetworkPacket& packet, NetworkMessage) { inbox.push_back(packet); }
};

class TestMasterServer : public TestPeer {
public:
    std::map<uint32_t, std::pair<std::string, TableRow>> rows; ///< with their tables
    int updateCount = 0;

protected:
    void Handle(const NetworkPacket& packet, NetworkMessage message) override;
};

class TestFacilitator : public TestPeer {
public:
    std::map<uint64_t, SystemAddress> peers;

protected:
    void Handle(const NetworkPacket& packet, NetworkMessage message) override;
};

/// For one server.
class TestProxy : public TestPeer {
public:
    std::string heard; ///< all bytes

protected:
    void Handle(const NetworkPacket& packet, NetworkMessage message) override;

private:
    SystemAddress m_Server;
};

} // namespace Tests
} // namespace Nuvak
