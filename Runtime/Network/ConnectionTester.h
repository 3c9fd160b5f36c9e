// Asks a test server how well others can reach this machine, through a peer of its own.
#pragma once

#include "Runtime/NetworkKit/NatClients.h"

namespace Nuvak {

enum class ConnectionTestStatus {
    Error = -2,
    Undetermined = -1,
    PortIsReachable = 2,
    PortIsBlocked = 3,
    PortRestrictedNAT = 5,
    SymmetricNAT = 6,
    FullConeNAT = 7,
    AddressRestrictedNAT = 8,
};

class ConnectionTester {
public:
    /// With a port, the server tries to connect to it; without, it finds the type of the router.
    ConnectionTester(SystemAddress server, std::optional<int> port, NetworkPeer::Timeouts timeouts);

    void Update();
    /// The server has reached the port.
    void Finish() { End(ConnectionTestStatus::PortIsReachable, kPoliteEndMilliseconds); }
    ConnectionTestStatus GetStatus() const { return m_Status; }

private:
    static constexpr int kPoliteEndMilliseconds = 200;

    void HandleMessage(NetworkMessage message);
    void Begin();
    void TakeNatType(int type);
    void End(ConnectionTestStatus status, int blockMilliseconds = 0);

    SystemAddress m_Server;
    std::optional<int> m_Port;
    double m_StartTime;
    ConnectionTestStatus m_Status = ConnectionTestStatus::Undetermined;
    NetworkPeer m_Peer;
    NatTypeDetectionClient m_Detection{m_Peer};
};

} // namespace Nuvak
