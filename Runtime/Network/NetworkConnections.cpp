// What the packets of the manager's peer lead to. Once the kit has connected them, a client joins its server so:
//
//     directly:            client init  ->                                      <- server init
//     through the proxy:   proxy client init  ->  the proxy  ->  client init    <- server init
//
// The kit asks direct callers for the password. Those who come through the proxy are asked by the server itself,
// between the two inits, so that not even the proxy learns it.
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Network/MasterServerInterface.h"
#include "Runtime/Network/NetworkManager.h"

#include <algorithm>

namespace Nuvak {

static constexpr size_t kMostApplicants = 64;

// Dispatch. Each handler answers whether the message was one for it.

void NetworkManager::HandleNetworkMessage(const NetworkPacket& packet) {
    const SystemAddress sender = packet.sender;
    auto* master = GetManager<MasterServerInterface>();
    if (master && sender == master->GetAddress().Get()) return master->HandleMessage(packet, m_Peer);

    const NetworkMessage message(packet.bytes);
    if (message.id == kMessageNothing || HandleEvent(packet, message)) return;
    const bool isJoining = GetPeerType() == NetworkPeerType::Disconnected && sender == m_Session.server;
    if (isJoining && HandleJoiningMessage(message)) return;
    if (IsServer() && m_UseProxy && sender == m_Proxy.Get() && HandleProxyMessage(message)) return;
    if (!HandlePlayerMessage({sender}, packet.senderGUID, message))
        NetworkError("Unhandled message %d from %s", message.id, sender);
}

bool NetworkManager::HandleEvent(const NetworkPacket& packet, NetworkMessage message) {
    switch (message.id) {
    case kEventConnectionAccepted: HandleConnected(packet.sender); return true;
    case kEventIncomingConnection: HandleIncomingConnection(packet.sender); return true;
    case kEventConnectionFailed:
    case kEventAlreadyConnected:
    case kEventNoFreeConnections:
    case kEventPublicKeyMismatch:
    case kEventBanned:
    case kEventInvalidPassword: HandleFailure(packet.sender, message.id); return true;
    case kEventDisconnected:
    case kEventConnectionLost: HandleDisconnected(packet.sender, message.id); return true;
    case kEventModifiedPacket: NetworkError("A packet has been tampered with in transit."); return true;
    case kEventPong: HandlePong(packet.sender); return true;
    case kEventNatTargetNotConnected:
    case kEventNatTargetLost:
    case kEventNatPunchFailed:
    case kEventNatPunchSucceeded: HandleNatResult(packet, message); return true;
    default: return false;
    }
}

bool NetworkManager::HandlePlayerMessage(const Route& sender, uint64_t guid, NetworkMessage message) {
    switch (message.id) {
    case kMessageRemoteCall: ExecuteRemoteCall(sender, message); return true;
    case kMessageStateUpdate:
    case kMessageInitialState: HandleStateMessage(sender, message); return true;
    case kMessageStateRequest: return ReceiveStateRequest(sender, message.body);
    case kMessageRemoveRPCs: return ReceiveRemoveRPCs(sender, message.body);
    case kMessageClientInit: return ReceiveClientInit(sender, guid, message.body);
    case kMessagePasswordProof: return ReceivePasswordProof(sender, message.body);
    default: return false;
    }
}

bool NetworkManager::HandleJoiningMessage(NetworkMessage message) {
    switch (message.id) {
    case kMessageServerInit: return ReceiveServerInit(message.body);
    case kMessagePasswordChallenge: {
        BitWriter answer(kMessagePasswordProof);
        PasswordChallenge::Read(message.body).WriteProof(answer, m_Session.password);
        return m_Peer.Send(answer, m_Session.server);
    }
    case kMessageRefusal: {
        const bool isFull = message.body.ReadByte() == kEventNoFreeConnections;
        const SystemAddress server = std::exchange(m_Session.server, {});
        m_Peer.CloseConnection(server);
        HandleFailure(IsThroughProxy() ? m_Session.proxiedServer : server,
                      isFull ? kEventNoFreeConnections : kEventInvalidPassword);
        return true;
    }
    default: return false;
    }
}

bool NetworkManager::HandleProxyMessage(NetworkMessage message) {
    switch (message.id) {
    case kMessageRelayFromClient: ReceiveRelayed(message.body); return true;
    case kMessageProxyServerInit: ReceiveProxyInit(message.body); return true;
    default: return false;
    }
}

// Events

void NetworkManager::HandleConnected(SystemAddress address) {
    if (address == m_Facilitator.Get() && m_UseNat) {
        NetworkInfo("Connected to facilitator at %s\n", address);
        if (!m_Session.natTarget) return;
        NetworkInfo("Doing NAT punch through to %s using %s\n", *m_Session.natTarget, address);
        m_Punchthrough.OpenNAT(*m_Session.natTarget);
    } else if (address == m_Proxy.Get() && IsServer()) {
        if (!m_UseProxy) return NetworkError("Connected to proxy server but proxy support not enabled.");
        BitWriter init(kMessageProxyServerInit);
        init.WriteInt(kProtocolVersion);
        if (!m_Peer.Send(init, address)) return NetworkError("Failed to send server init to proxy server.");
        NetworkInfo("Sending init req. to proxy server at %s", address);
    } else if (address == m_Session.server)
        SendClientInit();
}

void NetworkManager::HandleIncomingConnection(SystemAddress address) {
    if (m_Tester && address == m_TestServer.Get()) {
        m_Peer.CloseConnection(address);
        m_Tester->Finish();
    } else if (IsServer())
        NetworkInfo("New connection established (%s)", address);
    else {
        m_Peer.CloseConnection(address);
        NetworkError("New incoming connection but not a server.");
    }
}

void NetworkManager::HandleFailure(SystemAddress address, MessageID reason) {
    switch (reason) {
    case kEventAlreadyConnected:
        NetworkError(
            "Failed to connect to %s because this system is already connected. This can occur when the network "
            "connection is disconnected too quickly for the remote system to receive the disconnect "
            "notification, for example when using Network.Disconnect(0).",
            address);
        break;
    case kEventNoFreeConnections:
        NetworkError("The system we attempted to connect to is not accepting new connections.");
        break;
    case kEventPublicKeyMismatch:
        NetworkError("We preset an RSA public key which does not match what the system we connected to is using.");
        break;
    case kEventBanned: NetworkError("We are banned from the system we attempted to connect to."); break;
    case kEventInvalidPassword:
        NetworkError(address == m_Proxy.Get() ? "The proxy server is using a password and has refused our connection "
                                                "because we did not set it correctly."
                                              : "The remote system is using a password and has refused our connection "
                                                "because we did not set the correct password.");
        break;
    default: NetworkError("The connection request to %s failed. Are you sure the server can be connected to?", address);
    }
    if (address == m_Session.server && !IsClient()) m_Session.server = {};
    BroadcastToActiveGameObjects("OnFailedToConnect", int{reason});
}

void NetworkManager::HandleDisconnected(SystemAddress address, MessageID reason) {
    const bool isProxy = address == m_Proxy.Get();
    if (isProxy) NetworkLog("Lost connection to proxy server at %s", address);

    if (!IsServer()) {
        if (address == m_Facilitator.Get() && m_Session.natTarget) {
            m_Session.natTarget.reset();
            HandleFailure(address, kEventConnectionFailed);
        }
        if (address != m_Session.server) return;
        if (!IsClient()) return HandleFailure(address, kEventConnectionFailed);
        if (!isProxy)
            NetworkNotice("The server has disconnected from the client. Most likely the server has shut down.");
        m_Peer.Shutdown();
        EndSession(reason);
    } else if (address == m_Facilitator.Get()) {
        if (!m_Peer.Connect(address)) return NetworkError("Failed to reconnect to NAT facilitator at %s\n", address);
        NetworkNotice("Connection lost to NAT facilitator, reconnecting.\n");
    } else if (isProxy) {
        for (const ConnectedPlayer& player : std::vector(m_Session.players))
            if (player.route.isProxied && IsServer()) PlayerDisconnected(player.route);
    } else if (address != m_TestServer.Get())
        PlayerDisconnected({address});
}

void NetworkManager::PlayerDisconnected(Route route) {
    ConnectedPlayer* player = FindPlayer(route);
    const size_t applications =
        std::erase_if(m_Session.applicants, [&](const Applicant& applicant) { return applicant.route == route; });
    if (!player && (applications > 0 || !route.isProxied)) return NetworkInfo("%s left while joining.", route);
    if (!player) return NetworkError("A client which was not in the connected player list disconnected. ???");
    NetworkInfo("A %sclient has disconnected from this server. Player ID %d, IP %s", route.isProxied ? "proxied " : "",
                player->id, route);
    player->isDisconnecting = true;
    BroadcastToActiveGameObjects("OnPlayerDisconnected", player->id);
    std::erase_if(m_Session.players, [&](const ConnectedPlayer& other) { return other.route == route; });
}

/// The kit tells only of an address that was pinged.
void NetworkManager::HandlePong(SystemAddress sender) {
    NetworkNotice("Received pong from %s", sender);
    if (!m_Session.pingTime) return;
    if (const NetworkConnectionError error =
            Connect(sender.GetHostText(), sender.port, std::string(m_Session.password)))
        BroadcastToActiveGameObjects("OnFailedToConnect", int{error});
}

void NetworkManager::HandleNatResult(const NetworkPacket& packet, NetworkMessage message) {
    if (message.id == kEventNatPunchSucceeded) {
        if (!message.body.ReadByte())
            return NetworkInfo("Successfully accepted NAT punchthrough connection from %s\n", packet.sender);
        NetworkInfo("Successfully performed NAT punchthrough to %s\n", packet.sender);
        m_Session.natTarget.reset();
        if (const NetworkConnectionError error = ConnectToServer(packet.sender))
            BroadcastToActiveGameObjects("OnFailedToConnect", int{error});
        return;
    }
    if (message.id == kEventNatTargetNotConnected)
        NetworkError("NAT target %s not connected to NAT facilitator %s\n", message.body.ReadUInt64(), packet.sender);
    else if (message.id == kEventNatTargetLost)
        NetworkError("Connection to target %s lost\n", message.body.ReadUInt64());
    else if (message.body.ReadBit())
        NetworkError("Initiating NAT punchthrough attempt to target %s failed\n", packet.senderGUID);
    else
        return NetworkError("Receiving NAT punchthrough attempt from target %s failed\n", packet.senderGUID);
    m_Session.natTarget.reset();
    BroadcastToActiveGameObjects("OnFailedToConnect", int{message.id});
}

// The handshake

void NetworkManager::SendClientInit() {
    BitWriter init(IsThroughProxy() ? kMessageProxyClientInit : kMessageClientInit);
    if (IsThroughProxy()) {
        init.WriteInt(kProtocolVersion);
        init.WriteAddress(m_Session.proxiedServer);
        init.WriteBit(false); // no password follows
        init.WriteBit(m_UseNat);
        NetworkInfo("Sending init req. to %s, relayed through proxy", m_Session.proxiedServer);
    }
    init.WriteInt(kProtocolVersion);
    if (!m_Peer.Send(init, m_Session.server)) NetworkError("Failed to send client init to server.");
    NetworkInfo("Connected to %s\n", m_Session.server);
}

bool NetworkManager::ReceiveClientInit(const Route& client, uint64_t guid, BitReader body) {
    // The services that this server has called were never asked for the password.
    if (!IsServer() || FindPlayer(client) || !(client.isProxied || m_Peer.IsIncoming(client.address, guid)))
        return false;
    NetworkLog("Network protocol version %d connected", body.ReadInt());
    if (!client.isProxied || m_Peer.GetIncomingPassword().empty()) {
        Admit(client, guid);
        return true;
    }
    std::deque<Applicant>& applicants = m_Session.applicants;
    std::erase_if(applicants, [&](const Applicant& applicant) { return applicant.route == client; });
    if (applicants.size() == kMostApplicants) applicants.pop_front();
    BitWriter question(kMessagePasswordChallenge);
    applicants.emplace_back(client, PasswordChallenge::Create()).challenge.Write(question);
    Send(question, client);
    return true;
}

bool NetworkManager::ReceivePasswordProof(const Route& client, BitReader body) {
    const auto applicant = std::ranges::find(m_Session.applicants, client, &Applicant::route);
    if (applicant == m_Session.applicants.end() || FindPlayer(client)) return false;
    const bool knowsPassword = applicant->challenge.CheckProof(body, m_Peer.GetIncomingPassword());
    m_Session.applicants.erase(applicant);
    if (knowsPassword)
        Admit(client, 0);
    else
        Refuse(client, kEventInvalidPassword);
    return true;
}

void NetworkManager::Refuse(const Route& client, MessageID reason) {
    BitWriter refusal(kMessageRefusal);
    refusal.WriteByte(reason);
    Send(refusal, client);
    if (!client.isProxied) m_Peer.CloseConnection(client.address);
}

void NetworkManager::Admit(const Route& client, uint64_t guid) {
    if (std::ssize(m_Session.players) >= m_Session.maxConnections) return Refuse(client, kEventNoFreeConnections);
    ConnectedPlayer& player = AddPlayer(++m_Session.lastPlayer, client, guid);
    if (client.isProxied) NetworkInfo("Registering new proxied client %s", client);

    const uint32_t batchSize = m_Session.viewIDs.GetBatchSize();
    const size_t batchCount = (m_MinimumViewIDs - 1) / batchSize + 1;
    BitWriter init(kMessageServerInit);
    init.WriteInt(kProtocolVersion);
    init.WriteInt(GetOwnPlayer());
    init.WriteInt(player.id);
    init.WriteInt(batchSize);
    init.WriteInt(batchCount);
    for (size_t i = 0; i < batchCount; ++i) init.WriteInt(AllocateBatch(player));
    NetworkLog("Allocated %d batches of size %d for player %d", batchCount, batchSize, player.id);
    if (Send(init, client))
        NetworkInfo("Sent initalization to player %d", player.id);
    else
        NetworkError("Failed to send initialization message to new client");

    SendBufferedRPCs(client);
    BroadcastToActiveGameObjects("OnPlayerConnected", player.id);
}

bool NetworkManager::ReceiveServerInit(BitReader body) {
    body.ReadInt(); // the version
    const NetworkPlayer server = body.ReadInt(), self = body.ReadInt();
    const uint32_t batchSize = body.ReadUInt32(), batchCount = body.ReadUInt32();
    if (!body.Require(size_t{batchCount} * 32) || !body.IsOk()) return false;
    if (batchSize == 0 || server < 0 || self < 0 || self == server) return false;

    m_Session.viewIDs.Reset(batchSize, server, self);
    for (uint32_t i = 0; i < batchCount; ++i) m_Session.viewIDs.AddBatch(body.ReadUInt32());
    AddPlayer(server, {m_Session.server}, 0);
    m_Session.peerType = NetworkPeerType::Client;
    m_Session.ownPlayer = self;
    m_Session.sentGroups = kAllGroups;
    BroadcastToActiveGameObjects("OnConnectedToServer");
    NetworkInfo("Set player ID to %d\n", self);
    return true;
}

// The proxy, as its server hears it

void NetworkManager::ReceiveProxyInit(BitReader body) {
    NetworkLog("Proxy version %d", body.ReadInt());
    m_Session.relayPort = body.ReadUInt16();
    if (m_Session.relayPort != 0)
        NetworkLog("Successfully initialized relay service from proxy server. Using port %u.", m_Session.relayPort);
    else
        NetworkLog("Failed to initialize relay service from proxy server. No available ports reported.");
    BroadcastToActiveGameObjects("OnServerInitialized", m_Session.relayPort != 0 ? kProxyGavePort : kProxyGaveNoPort);
}

void NetworkManager::ReceiveRelayed(BitReader body) {
    const Route client = {body.ReadAddress(), true};
    const NetworkMessage message(body.GetRemainingBytes());
    if (message.id == kMessageStateUpdate || message.id == kMessageInitialState)
        NetworkLog("State update from client %s, through proxy", client);
    if (message.id == kEventDisconnected)
        PlayerDisconnected(client);
    else if (!HandlePlayerMessage(client, 0, message))
        NetworkError("Unhandled relayed message %d from %s", message.id, client);
}

// State

void NetworkManager::HandleStateMessage(const Route& sender, NetworkMessage message) {
    const ConnectedPlayer* player = FindPlayer(sender);
    if (!player && GetPeerType() == NetworkPeerType::Disconnected && sender.address == m_Session.server)
        return NetworkInfo("Ignored a state update that has overtaken the server init.");
    if (!player)
        return NetworkError(
            "State update was received from someone else than the server. Packet was ignored. Sender was %s", sender);
    const NetworkViewID id = NetworkViewID::Read(message.body);
    // States overtake what makes their object, and are on their way when it or its level goes. That is no mistake.
    const bool isOfThisLevel = id.IsSceneID() && id.levelPrefix == GetLevelPrefix();
    if (!isOfThisLevel && !m_Views.Find(id))
        return NetworkInfo("Ignored a state update for view ID %s, which is gone or yet to come", id);
    NetworkView* view = FindView(id);
    if (!view) return NetworkError("Received state update for view id' %s' but the NetworkView doesn't exist", id);
    if (!player->IsReceivingEnabled(view->GetGroup()))
        return NetworkInfo("Received state update for view '%s' and ignored it because the channel %d is disabled.\n",
                           id, view->GetGroup());
    if (view->IsMine())
        return NetworkError("State update for an object this players owns has been received. Packet was ignored.");
    if (IsServer() && view->GetOwner() != player->id)
        return NetworkError("State update for view '%s' was ignored because player %d doesn't own it.", id, player->id);
    view->ReceiveState(message.id, message.body, MakeInfo(message.timestamp, player->id, id));
}

bool NetworkManager::ReceiveStateRequest(const Route& client, BitReader body) {
    const ConnectedPlayer* player = FindPlayer(client);
    const NetworkViewID id = NetworkViewID::Read(body);
    if (!IsServer() || !player || !body.IsOk()) return false;
    // One that isn't there yet will send everything to everybody.
    if (NetworkView* view = m_Views.Find(id)) view->SendWholeStateTo(player->index);
    return true;
}

} // namespace Nuvak
