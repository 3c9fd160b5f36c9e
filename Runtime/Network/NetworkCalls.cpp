// Remote calls. The body of a script's call is its view's ID, three bits of mode and the arguments. In a call to one
// player a bit follows the mode, and if that is set the player's ID: the server is to pass it on.
#include "Runtime/Network/NetworkManager.h"
#include "Runtime/Network/RemoteMethod.h"

namespace Nuvak {

namespace {

constexpr int kModeBits = 3, kBufferedBit = 4;

bool IsBuffered(RPCMode mode) { return static_cast<int>(mode) & kBufferedBit; }
RPCMode GetAudience(RPCMode mode) { return static_cast<RPCMode>(static_cast<int>(mode) & ~kBufferedBit); }

struct ScriptCall {
    NetworkViewID viewID;
    RPCMode mode;
    std::optional<NetworkPlayer> relayTarget;
    BitReader arguments;

    static ScriptCall Read(BitReader body) {
        ScriptCall call = {NetworkViewID::Read(body), static_cast<RPCMode>(body.ReadBits(kModeBits)), {}, {}};
        if (GetAudience(call.mode) == RPCMode::OnePlayer && body.ReadBit()) call.relayTarget = body.ReadInt();
        call.arguments = body;
        return call;
    }

    BitWriter Write() const {
        BitWriter body;
        viewID.Write(body);
        body.WriteBits(static_cast<uint32_t>(mode), kModeBits);
        if (GetAudience(mode) == RPCMode::OnePlayer) body.WriteBit(relayTarget.has_value());
        if (relayTarget) body.WriteInt(*relayTarget);
        body.Append(arguments);
        return body;
    }
};

} // namespace

NetworkMessageInfo NetworkManager::MakeInfo(std::optional<uint64_t> time, NetworkPlayer sender,
                                            const NetworkViewID& viewID) {
    return {time ? static_cast<double>(static_cast<int64_t>(*time)) / 1000 : -1, sender, viewID};
}

bool NetworkManager::CheckIsInSession(std::string_view operation) const {
    if (IsServer() || IsClient()) return true;
    NetworkError("%s failed because there is no network connection.", operation);
    return false;
}

// Calling

void NetworkManager::SendRPC(NetworkView& view, std::string_view name, RPCMode mode, NetworkPlayer target,
                             const PackedArguments& packed) {
    if (!CheckIsInSession("Sending an RPC") || !CheckRemoteCall(*view.GetGameObject(), name, packed.types)) return;
    if (!view.GetViewID().IsAssigned())
        return NetworkError("Sending RPC '%s' failed because the view has no ID.", name);

    const BitReader arguments = packed.bits.GetReader();
    const bool isForOne = mode == RPCMode::OnePlayer;
    const bool isOnlyForUs = isForOne ? target == GetOwnPlayer() : mode == RPCMode::Server && IsServer();
    const bool goesThroughServer = isForOne && IsClient() && !FindPlayer(target);
    const BitWriter body =
        ScriptCall{view.GetViewID(), mode, goesThroughServer ? std::optional(target) : std::nullopt, arguments}.Write();
    const RemoteCallMessage call = {std::string(name), body.GetReader(), GetNetworkTime()};

    if (!isOnlyForUs) {
        if (IsServer() && isForOne)
            RelayRPCToPlayer(call, target);
        else
            RelayRPC(call, mode, {GetOwnPlayer(), view.GetGroup(), view.GetViewID()});
    }
    if (!isOnlyForUs && GetAudience(mode) != RPCMode::All) return;
    const PackMonoRPC invocation = {name, arguments, MakeInfo(call.timestamp, GetOwnPlayer(), view.GetViewID())};
    if (MonoBehaviour* receiver = invocation.FindReceiver(*view.GetGameObject())) invocation.Invoke(*receiver);
}

/// Takes a call one step further: a client's own to the server, any on a server to the others and into the buffer.
/// False when there is no room for it there, and nobody gets it.
bool NetworkManager::RelayRPC(const RemoteCallMessage& call, RPCMode mode, CallOrigin origin) {
    NetworkLog("Relay RPC - name: %s - mode %d - sender %s", call.name, static_cast<int>(mode), origin.sender);
    if (IsServer() && IsBuffered(mode)) {
        BufferedRPC record = {origin, call.name, {}};
        record.body.Append(call.body);
        if (!m_Session.bufferedCalls.Add(std::move(record))) return false;
    }
    if (IsClient() || GetAudience(mode) == RPCMode::Others || GetAudience(mode) == RPCMode::All)
        SendRPCToPlayers(call, origin.sender, origin.group);
    return true;
}

void NetworkManager::SendRPCToPlayers(const RemoteCallMessage& call, NetworkPlayer excluded, int group) {
    const BitWriter message = call.Write();
    for (const ConnectedPlayer& player : m_Session.players)
        if (player.id != excluded && player.IsSendingEnabled(group) && !Send(message, player.route))
            NetworkError("Couldn't send RPC function '%s'%s\n", call.name,
                         player.route.isProxied ? " through proxy" : "");
}

void NetworkManager::RelayRPCToPlayer(const RemoteCallMessage& call, NetworkPlayer target) {
    const ConnectedPlayer* player = FindPlayer(target);
    if (!player)
        return NetworkError("Couldn't relay RPC call '%s' because the player %d is not connected", call.name, target);
    if (player->route.isProxied)
        NetworkLog("Server sending proxied relay specific target RPC '%s' to %s", call.name, player->route);
    if (!Send(call.Write(), player->route)) NetworkError("Couldn't relay RPC call '%s'", call.name);
}

// Being called

void NetworkManager::ExecuteRemoteCall(const Route& route, const NetworkMessage& message) {
    const std::optional<RemoteCallMessage> call = RemoteCallMessage::Read(message);
    if (!call) return NetworkError("Received a damaged RPC from %s", route);
    ConnectedPlayer* sender = FindPlayer(route);
    if (call->name == kRequestBatchRPC) return ReceiveBatchRequest(sender);
    if (call->name == kReceiveBatchRPC) return ReceiveBatch(sender, call->body);
    if (!sender) return NetworkError("RPC '%s' was ignored because %s is not a player.", call->name, route);
    if (call->name == kInstantiateRPC) return ReceiveInstantiate(*sender, *call);
    if (call->name == kDestroyRPC) return ExecuteDestroy(*call, sender->id);
    if (IsRemoteMethodName(call->name)) return ReceiveRPC(*sender, *call);
    NetworkError("RPC '%s' from %s was ignored because no script has that RPC.", call->name, route);
}

void NetworkManager::ReceiveRPC(const ConnectedPlayer& sender, const RemoteCallMessage& call) {
    ScriptCall order = ScriptCall::Read(call.body);
    NetworkLog("Received RPC '%s'- mode %d - sender %s", call.name, static_cast<int>(GetAudience(order.mode)),
               sender.route);
    if (const std::optional<NetworkPlayer> target = std::exchange(order.relayTarget, std::nullopt)) {
        if (!IsServer()) return NetworkError("Couldn't relay RPC call '%s' because this is not a server.", call.name);
        return RelayRPCToPlayer({call.name, order.Write().GetReader(), GetNetworkTime()}, *target);
    }

    const NetworkView* view = FindView(order.viewID);
    if (!view)
        return NetworkError("Could't invoke RPC function '%s' because the networkView '%s' doesn't exist", call.name,
                            order.viewID);
    if (!sender.IsReceivingEnabled(view->GetGroup()))
        return NetworkInfo("RPC %s is ignored since the group of the network view is disabled.", call.name);

    // The others get it before whatever the method sends.
    const PackMonoRPC invocation = {call.name, order.arguments, MakeInfo(call.timestamp, sender.id, order.viewID)};
    MonoBehaviour* receiver = invocation.FindReceiver(*view->GetGameObject());
    if (receiver && RelayRPC(call, order.mode, {sender.id, view->GetGroup(), order.viewID}))
        invocation.Invoke(*receiver);
}

// The buffer

void NetworkManager::SendBufferedRPCs(const Route& client) {
    for (const BufferedRPC& call : m_Session.bufferedCalls.GetCalls())
        if (!Send(RemoteCallMessage{call.name, call.body.GetReader(), GetNetworkTime()}.Write(), client))
            NetworkError("Couldn't send buffered RPCs to %sclient", client.isProxied ? "proxied " : "");
}

void NetworkManager::RemoveRPCs(NetworkPlayer player, const NetworkViewID& viewID, GroupMask groups) {
    if (IsClient()) {
        BitWriter request(kMessageRemoveRPCs);
        request.WriteInt(player);
        viewID.Write(request);
        request.WriteUInt32(groups);
        if (!m_Peer.Send(request, m_Session.server))
            return NetworkError("Failed to send remove RPCs command to network");
        return NetworkInfo("Sent remove RPCs player command to server");
    }
    const size_t count = m_Session.bufferedCalls.Remove([&](const BufferedRPC& call) {
        return (groups & GetGroupBit(call.group)) && (!viewID.IsAssigned() || call.viewID == viewID) &&
               (player == kNoPlayer || call.sender == player);
    });
    NetworkInfo("%d RPC function were removed with RemoveRPC", count);
}

bool NetworkManager::ReceiveRemoveRPCs(const Route& route, BitReader body) {
    const ConnectedPlayer* sender = FindPlayer(route);
    const NetworkPlayer player = body.ReadInt();
    const NetworkViewID viewID = NetworkViewID::Read(body);
    const GroupMask groups = body.ReadUInt32();
    if (!IsServer() || !sender || !body.IsOk()) return false;
    if (player == kNoPlayer || player == sender->id)
        RemoveRPCs(sender->id, viewID, groups);
    else
        NetworkError("Player %d may not remove the RPCs of player %d.", sender->id, player);
    return true;
}

// View IDs

NetworkViewID NetworkManager::AllocateViewID() {
    if (!CheckIsInSession("Allocating a view ID")) return {};
    RefillViewIDs(1);
    const NetworkViewID id = m_Session.viewIDs.Allocate();
    if (!id.IsAssigned())
        NetworkError("No view ID is left. Raise the minimum of view IDs, or allocate them more slowly.");
    return id;
}

/// A server has them at once. A client asks for what it will lack once these are taken.
void NetworkManager::RefillViewIDs(size_t wanted) {
    ViewIDAllocator& viewIDs = m_Session.viewIDs;
    if (IsServer()) {
        while (viewIDs.CountFreeIDs() < wanted)
            if (!viewIDs.AddBatch(viewIDs.AllocateBatch(GetOwnPlayer()))) return;
        return;
    }
    while (viewIDs.CountFreeIDs() + m_Session.requestedBatches * viewIDs.GetBatchSize() < m_MinimumViewIDs + wanted) {
        m_Peer.Send(RemoteCallMessage{std::string(kRequestBatchRPC), {}, {}}.Write(), m_Session.server);
        ++m_Session.requestedBatches;
    }
}

uint32_t NetworkManager::AllocateBatch(ConnectedPlayer& player) {
    ++player.batchCount;
    return m_Session.viewIDs.AllocateBatch(player.id);
}

void NetworkManager::ReceiveBatchRequest(ConnectedPlayer* sender) {
    if (!IsServer() || !sender)
        return NetworkError("Failed to send RPC batch to because he is not in the player list!");
    if (sender->batchCount >= ViewIDAllocator::kMostBatchesOfClient)
        return NetworkError("Player %d has had all the view IDs that a player can have.", sender->id);
    const uint32_t batch = AllocateBatch(*sender);
    BitWriter body;
    body.WriteUInt32(batch);
    if (!Send(RemoteCallMessage{std::string(kReceiveBatchRPC), body.GetReader(), {}}.Write(), sender->route))
        return NetworkError("Failed to send RPC batch to client!");
    NetworkLog("Sent batch %d of size %d to %d\n", batch, m_Session.viewIDs.GetBatchSize(), sender->id);
}

void NetworkManager::ReceiveBatch(const ConnectedPlayer* sender, BitReader body) {
    const uint32_t batch = body.ReadUInt32();
    if (!sender || m_Session.requestedBatches == 0 || !body.IsOk() || !m_Session.viewIDs.AddBatch(batch))
        return NetworkError("Failed receiving RPC batch index");
    --m_Session.requestedBatches;
}

} // namespace Nuvak
