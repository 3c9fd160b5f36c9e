// One UDP socket and its connections. Reliability, order and fragments are ENet's; this adds what the engine needs on
// top: a handshake with a password and GUIDs, time stamps in the receiver's clock, and datagrams outside of any
// connection. It has no thread: nothing moves between two calls of Update.
#pragma once

#include "Runtime/NetworkKit/NetworkMessages.h"

#include <deque>
#include <memory>

struct _ENetEvent;
struct _ENetHost;

namespace Nuvak {

enum class Reliability {
    UnreliableSequenced = 1, ///< may be lost, and is never delivered after a later one
    ReliableOrdered = 3,
};

/// A message that has arrived, or an event.
struct NetworkPacket {
    SystemAddress sender;
    uint64_t senderGUID = 0;
    std::vector<uint8_t> bytes;
};

/// What goes to and comes from addresses without a connection: nothing but a kind and a token.
struct Datagram {
    enum Kind : uint8_t { kPing, kPong, kPunch, kPunchReply, kProbe, kNoConnection, kConnectionQuestion };

    SystemAddress address;
    Kind kind;
    uint64_t token;
};

/// Speaks a protocol of its own through a peer.
class PeerPlugin {
public:
    virtual ~PeerPlugin() = default;
    /// True for a message that was the plugin's, which nobody else gets then.
    virtual bool OnMessage(SystemAddress sender, NetworkMessage message) = 0;
    virtual void OnDatagram(const Datagram& datagram) = 0;
    virtual void Update() {}
};

class NetworkPeer {
public:
    /// In seconds. Nobody answers while a level loads, so a silence may last longer than that. All set the same: a
    /// server that was silent for longer than its own takes its clients for gone.
    struct Timeouts {
        double connecting = 6;
        double silence = 10;
    };

    NetworkPeer();
    ~NetworkPeer();

    /// Opens the socket; port 0 is any. False when it is open already, or can't be.
    bool Start(int maxIncomingConnections, int port = 0);
    /// Waits at most so long for the others to take what was sent and to hear of the end. Drops what has arrived.
    void Shutdown(int blockMilliseconds = 0);
    bool IsActive() const { return m_Host != nullptr; }
    /// 0 unless it is active.
    int GetPort() const;
    /// Names this peer wherever it is seen from. New with every start.
    uint64_t GetGUID() const { return m_GUID; }

    const std::string& GetIncomingPassword() const { return m_IncomingPassword; }
    void SetIncomingPassword(std::string password) { m_IncomingPassword = std::move(password); }
    Timeouts GetTimeouts() const { return m_Timeouts; }
    void SetTimeouts(Timeouts timeouts) { m_Timeouts = timeouts; }
    /// Null for none.
    void SetPlugin(PeerPlugin* plugin) { m_Plugin = plugin; }

    /// False when the attempt can't begin. Else an event tells how it ended.
    bool Connect(SystemAddress address, std::string password = {});
    /// After what was sent. Also ends an attempt. Only the other side gets an event.
    void CloseConnection(SystemAddress address);
    bool IsConnected(SystemAddress address) const { return FindEstablished(address); }
    /// Whether this very peer is connected and has called itself, and so knew the password. Its last messages may be
    /// read when it has called again, from the same address.
    bool IsIncoming(SystemAddress address, uint64_t guid) const;

    /// False when it is too long. A target that isn't connected any more is passed over: an event tells of its end.
    /// All share one copy of the bytes.
    bool Send(ByteSpan message, std::span<const SystemAddress> targets, Reliability reliability);
    bool Send(const BitWriter& message, SystemAddress target) {
        return Send(message.GetBytes(), {&target, 1}, Reliability::ReliableOrdered);
    }
    void SendDatagram(const Datagram& datagram);
    /// Pings the addresses, in place of those before, until one of them answers: that is the only pong.
    void PingUnconnected(std::vector<SystemAddress> addresses);

    /// Sends, and takes in what has come.
    void Update();
    /// Only sends.
    void Flush();
    std::optional<NetworkPacket> Receive();
    /// For plugins.
    void PushEvent(const BitWriter& event, SystemAddress address, uint64_t guid);

    /// Milliseconds of the clock that retries go by. It is the machine's in a driven run too, as the other side's is.
    static uint32_t GetTicks();

private:
    struct Connection;

    void HandleEvent(const _ENetEvent& event);
    void BeginHandshake(Connection& connection);
    void ContinueHandshake(Connection& connection, BitReader message);
    void AnswerChallenge(Connection& connection, BitReader message);
    void CheckProof(Connection& connection, BitReader message);
    void Establish(Connection& connection);
    void Close(Connection& connection, uint32_t reason);
    void HandleEnd(Connection& connection, uint32_t reason);
    void GiveUp(Connection& connection);
    void HandleMessage(Connection& connection, ByteSpan bytes);
    void HandleClockMessage(Connection& connection, BitReader message);
    bool InterceptDatagram();
    void MakeRoomForCaller();
    void HandleNoConnection(const Datagram& datagram);
    void HandleDatagram(const Datagram& datagram);
    void UpdateTimers();

    Connection* FindEstablished(SystemAddress address) const;
    Connection* FindOpen(SystemAddress address);

    _ENetHost* m_Host = nullptr;
    std::vector<Connection> m_Connections;                       // one for each of the host's peers
    std::vector<std::pair<uint64_t, Connection*>> m_Established; // sorted by address
    int m_MaxIncomingConnections = 0;
    bool m_HasToldOfCrowd = false;
    uint64_t m_GUID = 0;
    std::string m_IncomingPassword;
    Timeouts m_Timeouts;
    PeerPlugin* m_Plugin = nullptr;

    std::deque<NetworkPacket> m_Received;

    std::vector<SystemAddress> m_Pinged;
    uint64_t m_PingToken = 0;
    uint32_t m_LastPingTicks = 0;
    uint32_t m_LastUpdateTicks = 0;
};

} // namespace Nuvak
