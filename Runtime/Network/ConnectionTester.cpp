#include "Runtime/Network/ConnectionTester.h"

#include "Platform/Clock.h"
#include "Runtime/Network/NetworkLog.h"

namespace Nuvak {

using enum ConnectionTestStatus;

static constexpr double kLongestTest = 10;

ConnectionTester::ConnectionTester(SystemAddress server, std::optional<int> port, NetworkPeer::Timeouts timeouts)
    : m_Server(server), m_Port(port), m_StartTime(MonotonicSeconds()) {
    m_Peer.SetPlugin(&m_Detection);
    m_Peer.SetTimeouts(timeouts);
    if (m_Peer.Start(0) && m_Peer.Connect(server)) return;
    NetworkError("Connection tester failed to connect to %s", server);
    End(Error);
}

void ConnectionTester::Update() {
    if (!m_Peer.IsActive()) return;
    if (MonotonicSeconds() - m_StartTime > kLongestTest) {
        NetworkNotice("Timeout during connection test");
        return End(Error);
    }
    m_Peer.Update();
    while (const std::optional<NetworkPacket> packet = m_Peer.Receive()) HandleMessage(NetworkMessage(packet->bytes));
    m_Peer.Flush();
}

void ConnectionTester::HandleMessage(NetworkMessage message) {
    switch (message.id) {
    case kEventConnectionAccepted: return Begin();
    case kMessageNatType: return TakeNatType(message.body.ReadByte());
    case kMessageTestDone: return End(PortIsBlocked, kPoliteEndMilliseconds);
    case kEventConnectionFailed: NetworkInfo("Connection tester failed to connect to %s", m_Server); break;
    case kEventNoFreeConnections:
        NetworkError("The facilitator is not accepting new connections, test finished.");
        break;
    case kEventConnectionLost: NetworkError("Connection Tester lost connection with facilitator."); break;
    case kEventDisconnected:
    case kEventBanned: break;
    default: return NetworkInfo("ConnectionTester received invalid message type %d from %s", message.id, m_Server);
    }
    End(Error);
}

void ConnectionTester::Begin() {
    if (!m_Port) {
        NetworkInfo("Starting NAT connection test\n");
        return m_Detection.DetectNATType(m_Server);
    }
    BitWriter request(kMessageTestPort);
    request.WriteInt(*m_Port);
    m_Peer.Send(request, m_Server);
    NetworkInfo("Connection Tester requesting test on external IP and port %d", *m_Port);
}

void ConnectionTester::TakeNatType(int type) {
    constexpr ConnectionTestStatus kTypes[] = {FullConeNAT, AddressRestrictedNAT, PortRestrictedNAT, SymmetricNAT};
    if (type >= 1 && type <= std::ssize(kTypes)) return End(kTypes[type - 1]);
    NetworkError("Connection Tester returned invalid NAT type.");
    End(Error);
}

void ConnectionTester::End(ConnectionTestStatus status, int blockMilliseconds) {
    m_Status = status;
    m_Peer.Shutdown(blockMilliseconds);
}

} // namespace Nuvak
