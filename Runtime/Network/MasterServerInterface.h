// The client of a master server, which lists the hosts of each type of game. A host registers through the peer of its
// session, so that its row lasts as long as that does. Lists are asked for through a peer of this interface.
#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Network/ServiceAddress.h"
#include "Runtime/NetworkKit/HostTable.h"
#include "Runtime/NetworkKit/NetworkPeer.h"

#include <limits>

namespace Nuvak {

struct HostData {
    bool useNat;
    std::string gameType, gameName;
    int connectedPlayers, playerLimit;
    std::vector<std::string> ip;
    int port;
    bool passwordProtected;
    std::string comment;
    std::string guid; ///< in decimal
};

/// What "OnMasterServerEvent" says.
enum MasterServerEvent {
    kRegistrationFailedGameType,
    kRegistrationFailedGameName,
    kRegistrationFailedNoServer,
    kRegistrationSucceeded,
    kHostListEntryReceived,
};

class MasterServerInterface : public GlobalGameManager {
    DECLARE_CLASS(MasterServerInterface, GlobalGameManager)
public:
    ServiceAddress& GetAddress() { return m_Address; }
    /// Seconds between two looks whether the row has changed; 0 for never.
    void SetUpdateRate(int seconds) { m_UpdateInterval = seconds; }
    /// Such a host doesn't count itself as a player.
    void SetDedicatedServer(bool isDedicated) { m_IsDedicatedServer = isDedicated; }

    /// Does nothing within two seconds of the last time.
    void RegisterHost(std::string gameType, std::string gameName, std::string comment);
    void SendHostUpdate();
    void UnregisterHost();

    void QueryHostList(std::string gameType);
    const std::vector<HostData>& GetHostList() const { return m_HostList; }
    void ClearHostList() { m_HostList.clear(); }
    /// Closes the peer for lists.
    void Disconnect();

    void NetworkUpdate();
    /// When the game ends.
    void ResetNetworkState();
    /// `peer` is the one that it came through.
    void HandleMessage(const NetworkPacket& packet, const NetworkPeer& peer);

private:
    static constexpr double kNever = -std::numeric_limits<double>::infinity();

    struct Registration {
        std::string gameType, gameName, comment;
        TableRow sentRow; // empty until it is registered
        std::optional<uint32_t> identifier;
        bool isPending = false; // the connection is being made
    };

    bool PrepareRegistration();
    TableRow MakeRow() const;
    void SendRegistration();
    void SendRow(TableRow row);
    void ForgetRow();
    void SendQuery();
    void ClosePeer(int blockMilliseconds);

    void HandleFailure(MessageID event, bool isOfQuery);
    void ReceiveHostList(BitReader body);
    void Redirect(BitReader body, bool isOfQuery);

    ServiceAddress m_Address{23466,
                             "Cannot resolve master server address, you must be connected to the internet before "
                             "using it or set the address to something accessible to you."};
    int m_UpdateInterval = 10;
    bool m_IsDedicatedServer = false;
    Registration m_Registration;
    double m_LastUpdateTime = kNever, m_LastLookTime = kNever;

    NetworkPeer m_QueryPeer;
    std::string m_QueriedType;
    bool m_IsQueryPending = false;
    double m_LastQueryTime = kNever;
    std::vector<HostData> m_HostList;
};

inline MasterServerInterface& GetMasterServerInterface() { return *GetManager<MasterServerInterface>(); }

} // namespace Nuvak
