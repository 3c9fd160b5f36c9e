// The game's session on the network: a server with its clients, or a client with its server. Clients talk only to the
// server, which passes on what the others need. Until a script starts or joins a session there is no socket.
//
// Nothing that arrives is believed for its content: every handler first asks who has sent it, and whether he may.
//
//     NetworkManager.cpp       starting and ending, the players, the frame
//     NetworkConnections.cpp   what a packet leads to: handshake, NAT helper, proxy
//     NetworkCalls.cpp         remote calls and their buffer, batches of view IDs
//     NetworkCopies.cpp        making and destroying objects everywhere
#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Network/ConnectionTester.h"
#include "Runtime/Network/NetworkView.h"
#include "Runtime/Network/RPCBuffer.h"
#include "Runtime/Network/ServiceAddress.h"
#include "Runtime/NetworkKit/PasswordChallenge.h"
#include "Runtime/NetworkKit/Ping.h"
#include "Runtime/Utilities/Guid.h"

namespace Nuvak {

struct WorldPose;

enum class NetworkPeerType { Disconnected, Server, Client };

/// What the attempts to connect return, and the reasons in "OnFailedToConnect" and "OnFailedToConnectToMasterServer".
enum NetworkConnectionError {
    kNoConnectionError = 0,
    kCannotOpenConnection = -2, ///< no socket, or no way to the proxy
    kIncorrectParameters = -3,
    kNoAnswer = -5,                             ///< to pings, or from the master server
    kConnectionFailed = kEventConnectionFailed, ///< nobody answers at the address
    kAlreadyConnected = kEventAlreadyConnected,
    kServerIsFull = kEventNoFreeConnections,
    kInvalidPassword = kEventInvalidPassword,
    kNatTargetNotConnected = kEventNatTargetNotConnected, ///< the facilitator knows no server with the GUID
    kNatTargetLost = kEventNatTargetLost,
    kNatPunchFailed = kEventNatPunchFailed,
};

/// What "OnServerInitialized" says in place of the server's ID when it was to use a proxy.
inline constexpr int kProxyGaveNoPort = -1, kProxyGavePort = -2;

// The engine's own remote calls.
inline constexpr std::string_view kInstantiateRPC = "__RPCNetworkInstantiate", kDestroyRPC = "__RPCNetworkDestroy",
                                  kRequestBatchRPC = "__RPCRequestViewIDBatch",
                                  kReceiveBatchRPC = "__RPCReceiveViewIDBatch";

class NetworkManager : public GlobalGameManager {
    DECLARE_CLASS(NetworkManager, GlobalGameManager)
public:
    static constexpr int kProtocolVersion = 1;

    // Sessions. Messages to all scripts tell how they go on; a new one can begin in the message of the last one's end.

    /// Port 0 is any. With NAT it stays connected to the facilitator, so that clients can ask for it there.
    NetworkConnectionError InitializeServer(int maxConnections, int port, bool useNat);
    /// Through the proxy, when that is in use.
    NetworkConnectionError Connect(const std::string& host, int port, const std::string& password);
    /// To the first address that answers a ping: for a server in the same local network.
    NetworkConnectionError ConnectToAny(std::span<const std::string> hosts, int port, const std::string& password);
    /// With the help of the facilitator.
    NetworkConnectionError ConnectThroughNat(uint64_t serverGUID, const std::string& password);
    void Disconnect(int blockMilliseconds, bool resetSettings = true);

    NetworkPeerType GetPeerType() const { return m_Session.peerType; }
    bool IsServer() const { return GetPeerType() == NetworkPeerType::Server; }
    bool IsClient() const { return GetPeerType() == NetworkPeerType::Client; }
    NetworkPlayer GetOwnPlayer() const { return m_Session.ownPlayer; }
    int GetMaxConnections() const { return m_Session.maxConnections; }
    bool GetUseNat() const { return m_UseNat; }

    // Settings

    NetworkLogLevel GetLogLevel() const { return m_DebugLevel; }
    void SetLogLevel(NetworkLogLevel level) { m_DebugLevel = level; }
    float GetSendRate() const { return m_SendRate; }
    void SetSendRate(float passesPerSecond) { m_SendRate = passesPerSecond; }
    /// How many a client has in hand.
    void SetMinimumViewIDs(int count);
    bool IsMessageQueueRunning() const { return m_Session.isMessageQueueRunning; }
    void SetMessageQueueRunning(bool isRunning) { m_Session.isMessageQueueRunning = isRunning; }
    uint32_t GetLevelPrefix() const { return m_Session.levelPrefix; }
    void SetLevelPrefix(int prefix);

    ServiceAddress& GetFacilitator() { return m_Facilitator; }
    ServiceAddress& GetProxy() { return m_Proxy; }
    ServiceAddress& GetTestServer() { return m_TestServer; }
    void SetUseProxy(bool useProxy, std::string password);
    /// The port that the proxy has given this server.
    int GetRelayPort() const { return m_Session.relayPort; }
    void ChangeFacilitator(SystemAddress address);

    // Players

    const std::vector<ConnectedPlayer>& GetPlayers() const { return m_Session.players; }
    /// Null for one who isn't connected. Good until a script runs.
    ConnectedPlayer* FindPlayer(NetworkPlayer id);
    /// Of the state of views, to anybody.
    void SetSendingEnabled(int group, bool isEnabled);
    // Of state and calls.
    void SetSendingEnabled(NetworkPlayer player, int group, bool isEnabled);
    void SetReceivingEnabled(NetworkPlayer player, int group, bool isEnabled);

    // Views, calls and copies

    NetworkViewList& GetViews() { return m_Views; }
    /// Null, with an error in the log, when there is none.
    NetworkView* FindView(const NetworkViewID& id) const;
    /// No ID, with an error in the log, when this peer has none left.
    NetworkViewID AllocateViewID();
    NetworkPlayer FindOwner(const NetworkViewID& id) const { return m_Session.viewIDs.FindOwner(id); }

    void SendRPC(NetworkView& view, std::string_view name, RPCMode mode, NetworkPlayer target,
                 const PackedArguments& arguments);
    /// From the server's buffer. No player and no view stand for any; a client can remove only its own.
    void RemoveRPCs(NetworkPlayer player, const NetworkViewID& viewID, GroupMask groups);
    const RPCBuffer& GetRPCBuffer() const { return m_Session.bufferedCalls; }

    /// Of a prefab in "m_AssetToPrefab", or of a component on its root. Null, with an error in the log, when it can't.
    Object* Instantiate(Object& prefab, const WorldPose& pose, int group);
    /// The view's game object. A client can destroy only its own.
    void Destroy(const NetworkViewID& id);

    // Tests of the connection

    /// Whether the port of this peer, which must be open, can be reached from outside; or else the type of the router.
    void TestConnection(bool findsNatType);
    ConnectionTestStatus GetConnectionTestStatus() const;
    std::shared_ptr<const PingTime> Ping(std::string ip) { return m_Pings.Queue(std::move(ip)); }

    // For the engine

    void NetworkUpdate();
    /// In place of that while the game is paused: the others would take a silent player for lost.
    void KeepConnections();
    /// When the game ends.
    void ResetNetworkState();
    void HandleNetworkMessage(const NetworkPacket& packet);

    /// Whether this is a client that reaches its server so.
    bool IsThroughProxy() const { return m_Session.proxiedServer.IsAssigned(); }
    NetworkPeer& GetPeer() { return m_Peer; }
    StatePass& GetStatePass() { return m_StatePass; }
    bool Send(const BitWriter& message, const Route& route, Reliability reliability = Reliability::ReliableOrdered);

    void Awake(AwakeMode mode) override;
    bool SkipReferencesWhenCollecting() const override { return true; }

private:
    struct InstantiateCall;

    /// A client that comes through the proxy and is yet to prove the password.
    struct Applicant {
        Route route;
        PasswordChallenge challenge;
    };

    /// All that ends with a session.
    struct Session {
        NetworkPeerType peerType = NetworkPeerType::Disconnected;
        NetworkPlayer ownPlayer = kNoPlayer;
        std::vector<ConnectedPlayer> players;
        ViewIDAllocator viewIDs;
        GroupMask sentGroups = 0;
        double lastSendTime = -1;
        uint32_t levelPrefix = 0;
        bool isMessageQueueRunning = true;
        bool isEnding = false; // while scripts are told

        // Of a server
        int maxConnections = 0;
        NetworkPlayer lastPlayer = kServerPlayer;
        RPCBuffer bufferedCalls;
        std::deque<Applicant> applicants;
        int relayPort = 0;

        // Of a client, from its first step
        SystemAddress server;        // whom it talks to, which may be the proxy
        SystemAddress proxiedServer; // whom the proxy is to talk to
        std::string password;
        std::optional<uint64_t> natTarget;
        std::optional<double> pingTime;
        size_t requestedBatches = 0;
    };

    // NetworkManager.cpp
    NetworkConnectionError PrepareToJoin(const std::string& password, bool useNat);
    NetworkConnectionError ConnectToServer(SystemAddress address);
    void SetUseNat(bool useNat);
    void EndSession(MessageID reason);
    void ForgetEndedSession();
    ConnectedPlayer* FindPlayer(const Route& route);
    ConnectedPlayer& AddPlayer(NetworkPlayer id, const Route& route, uint64_t guid);
    size_t AllocatePlayerIndex();
    void WatchPingedHosts();
    void SendStates();

    // NetworkConnections.cpp
    bool HandleEvent(const NetworkPacket& packet, NetworkMessage message);
    bool HandlePlayerMessage(const Route& sender, uint64_t guid, NetworkMessage message);
    bool HandleJoiningMessage(NetworkMessage message);
    bool HandleProxyMessage(NetworkMessage message);
    void HandleConnected(SystemAddress address);
    void HandleIncomingConnection(SystemAddress address);
    void HandleFailure(SystemAddress address, MessageID reason);
    void HandleDisconnected(SystemAddress address, MessageID reason);
    void HandlePong(SystemAddress sender);
    void HandleNatResult(const NetworkPacket& packet, NetworkMessage message);
    void SendClientInit();
    bool ReceiveClientInit(const Route& client, uint64_t guid, BitReader body);
    bool ReceivePasswordProof(const Route& client, BitReader body);
    void Admit(const Route& client, uint64_t guid);
    void Refuse(const Route& client, MessageID reason);
    bool ReceiveServerInit(BitReader body);
    void ReceiveProxyInit(BitReader body);
    void ReceiveRelayed(BitReader body);
    void PlayerDisconnected(Route route);
    void HandleStateMessage(const Route& sender, NetworkMessage message);
    bool ReceiveStateRequest(const Route& client, BitReader body);

    // NetworkCalls.cpp
    static NetworkMessageInfo MakeInfo(std::optional<uint64_t> time, NetworkPlayer sender, const NetworkViewID& viewID);
    bool CheckIsInSession(std::string_view operation) const;
    void ExecuteRemoteCall(const Route& sender, const NetworkMessage& message);
    void ReceiveRPC(const ConnectedPlayer& sender, const RemoteCallMessage& call);
    void RelayRPCToPlayer(const RemoteCallMessage& call, NetworkPlayer target);
    bool RelayRPC(const RemoteCallMessage& call, RPCMode mode, CallOrigin origin);
    void SendRPCToPlayers(const RemoteCallMessage& call, NetworkPlayer excluded, int group);
    void SendBufferedRPCs(const Route& client);
    bool ReceiveRemoveRPCs(const Route& sender, BitReader body);
    uint32_t AllocateBatch(ConnectedPlayer& player);
    void ReceiveBatchRequest(ConnectedPlayer* sender);
    void ReceiveBatch(const ConnectedPlayer* sender, BitReader body);
    void RefillViewIDs(size_t wanted);

    // NetworkCopies.cpp
    void ReceiveInstantiate(const ConnectedPlayer& sender, const RemoteCallMessage& call);
    Object* ExecuteInstantiate(const RemoteCallMessage& call, const InstantiateCall& order, NetworkPlayer sender);
    Object* FindPrefab(const InstantiateCall& order) const;
    void ExecuteDestroy(const RemoteCallMessage& call, NetworkPlayer sender);

    NetworkLogLevel m_DebugLevel = NetworkLogLevel::Off;
    float m_SendRate = 15;
    std::map<GUID, PPtr<GameObject>> m_AssetToPrefab;

    std::map<int, GUID> m_PrefabToAsset; // by instance ID
    size_t m_MinimumViewIDs = 100;
    NetworkViewList m_Views;
    StatePass m_StatePass;
    BitWriter m_RelayedMessage;
    Session m_Session;
    NetworkPeer m_Peer;

    bool m_UseNat = false;
    NatPunchthroughClient m_Punchthrough{m_Peer};
    ServiceAddress m_Facilitator{
        50005, "Cannot resolve facilitator address, make sure you are connected to the internet before attempting "
               "operations which require access to the facilitator (like connection testing) or set the address to "
               "something accessible to you."};

    bool m_UseProxy = false;
    std::string m_ProxyPassword;
    ServiceAddress m_Proxy{10746, "Cannot resolve proxy address, make sure you are connected to the internet before "
                                  "connecting to a server."};

    std::optional<ConnectionTester> m_Tester;
    ServiceAddress m_TestServer{10737, "Cannot resolve connection tester address."};
    PingWorker m_Pings;
};

inline NetworkManager& GetNetworkManager() { return *GetManager<NetworkManager>(); }

} // namespace Nuvak
