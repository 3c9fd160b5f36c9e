// The client's side of the two services for peers behind routers that translate addresses.
#pragma once

#include "Runtime/NetworkKit/NetworkPeer.h"

namespace Nuvak {

/// Opens a way between two such peers. Both are connected to a facilitator, which tells each the other's outer address.
/// Then both send there, until each router takes the other's datagrams for answers. The outcome is an event.
class NatPunchthroughClient : public PeerPlugin {
public:
    explicit NatPunchthroughClient(NetworkPeer& peer) : m_Peer(peer) {}

    /// The only one who may have this peer send to strangers. Forgets all attempts.
    void SetFacilitator(SystemAddress facilitator);
    bool OpenNAT(uint64_t targetGUID);

    bool OnMessage(SystemAddress sender, NetworkMessage message) override;
    void OnDatagram(const Datagram& datagram) override;
    void Update() override;

private:
    struct Attempt {
        uint64_t guid;
        SystemAddress address;
        uint64_t token;
        bool isOurs;
        uint32_t startTicks;
        uint32_t punchCount = 0;
        bool hasSucceeded = false; // it stays, to answer the other side
    };

    void TellFailure(MessageID event, uint64_t guid);

    NetworkPeer& m_Peer;
    SystemAddress m_Facilitator;
    std::optional<uint64_t> m_Target; // asked for, and not yet introduced
    std::vector<Attempt> m_Attempts;
};

/// Helps a test server to find out what kind of router this peer is behind. The server sends probes from addresses that
/// the peer has never sent to and hears which of them arrive; it has the peer send one, and sees where it comes from.
/// Its verdict is a message.
class NatTypeDetectionClient : public PeerPlugin {
public:
    explicit NatTypeDetectionClient(NetworkPeer& peer) : m_Peer(peer) {}

    void DetectNATType(SystemAddress server);

    bool OnMessage(SystemAddress sender, NetworkMessage message) override;
    void OnDatagram(const Datagram& datagram) override;

private:
    NetworkPeer& m_Peer;
    SystemAddress m_Server;
    uint64_t m_Token = 0;
};

} // namespace Nuvak
