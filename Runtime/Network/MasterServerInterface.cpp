#include "Runtime/Network/MasterServerInterface.h"

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Network/NetworkManager.h"

namespace Nuvak {

namespace {

constexpr double kLeastTimeBetweenRegistrations = 2, kLongestIdleQuery = 20;
constexpr int kDisconnectMilliseconds = 200, kIdleMilliseconds = 50, kCloseMilliseconds = 100;

/// A host's row. In a list the master server puts columns of its own in front, and the host's GUID behind.
enum Column { kNat, kGameName, kPlayers, kPlayerLimit, kPassword, kAddresses, kPort, kComment, kGUID };
constexpr size_t kLeadingColumns = 4;
/// Each address is a text in a slot of this size.
constexpr size_t kAddressSlot = 16;

void Tell(MasterServerEvent event) { BroadcastToActiveGameObjects("OnMasterServerEvent", int{event}); }
void TellFailure(int reason) { BroadcastToActiveGameObjects("OnFailedToConnectToMasterServer", reason); }

std::string JoinAddresses(std::vector<std::string> addresses) {
    std::string slots;
    for (std::string& address : addresses) slots += address.append(kAddressSlot - address.size(), '\0');
    return slots;
}

std::vector<std::string> SplitAddresses(std::string_view slots) {
    std::vector<std::string> addresses;
    if (slots.size() % kAddressSlot != 0)
        NetworkError("Malformed data inside IP information packet. Size was %d", slots.size());
    else
        for (; !slots.empty() && slots.front() != '\0'; slots.remove_prefix(kAddressSlot))
            addresses.emplace_back(slots.substr(0, std::min(slots.find('\0'), kAddressSlot)));
    return addresses;
}

/// Zero or empty when the row has no such cell.
template <class T> T GetCell(const TableRow& row, Column column) {
    const size_t index = kLeadingColumns + column;
    const T* value = index < row.size() ? std::get_if<T>(&row[index]) : nullptr;
    return value ? *value : T();
}

std::optional<HostData> ReadHost(const TableRow& row, const std::string& gameType) {
    const auto number = [&](Column column) { return GetCell<int>(row, column); };
    const auto text = [&](Column column) { return GetCell<std::string>(row, column); };
    if (text(kGameName).empty() || text(kAddresses).empty() || number(kPort) == 0 || text(kGUID).empty())
        return std::nullopt;
    return HostData{.useNat = number(kNat) != 0,
                    .gameType = gameType,
                    .gameName = text(kGameName),
                    .connectedPlayers = number(kPlayers),
                    .playerLimit = number(kPlayerLimit),
                    .ip = SplitAddresses(text(kAddresses)),
                    .port = number(kPort),
                    .passwordProtected = number(kPassword) != 0,
                    .comment = text(kComment),
                    .guid = text(kGUID)};
}

} // namespace

template <class TransferFunction> void MasterServerInterface::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

// A host's row

void MasterServerInterface::RegisterHost(std::string gameType, std::string gameName, std::string comment) {
    if (m_Registration.isPending || MonotonicSeconds() - m_LastUpdateTime < kLeastTimeBetweenRegistrations) return;
    if (gameType.empty()) {
        NetworkError("Empty game type given during host registration, aborting");
        return Tell(kRegistrationFailedGameType);
    }
    if (gameName.empty()) {
        NetworkError("Empty game name given during host registration, aborting");
        return Tell(kRegistrationFailedGameName);
    }
    if (!GetNetworkManager().GetPeer().IsActive()) {
        NetworkError("It's not possible to register a host until it is running.");
        return Tell(kRegistrationFailedNoServer);
    }
    m_Registration.gameType = std::move(gameType);
    m_Registration.gameName = std::move(gameName);
    m_Registration.comment = std::move(comment);
    if (PrepareRegistration()) SendRegistration();
}

/// False while there is no connection; the host registers once there is.
bool MasterServerInterface::PrepareRegistration() {
    NetworkPeer& peer = GetNetworkManager().GetPeer();
    if (!m_Address.Resolve()) return false;
    if (peer.IsConnected(m_Address.Get())) return true;
    NetworkInfo("Attempting to connect to master server at %s", m_Address.Get());
    m_Registration.isPending = peer.Connect(m_Address.Get());
    if (!m_Registration.isPending) {
        NetworkError("Internal error while attempting to connect to master server\n");
        TellFailure(kNoAnswer);
    }
    return false;
}

TableRow MasterServerInterface::MakeRow() const {
    NetworkManager& network = GetNetworkManager();
    const std::vector<std::string> addresses = GetLocalIPs();
    if (addresses.empty()) NetworkError("Could not retreive internal IP address. Host registration failed.");
    const int self = m_IsDedicatedServer ? 0 : 1;
    return {int{network.GetUseNat()},
            m_Registration.gameName,
            static_cast<int>(network.GetPlayers().size()) + self,
            network.GetMaxConnections() + self,
            int{!network.GetPeer().GetIncomingPassword().empty()},
            JoinAddresses(addresses),
            network.GetPeer().GetPort(),
            m_Registration.comment};
}

void MasterServerInterface::SendRow(TableRow row) {
    GetNetworkManager().GetPeer().Send(WriteRowUpdate(m_Registration.gameType, m_Registration.identifier, row),
                                       m_Address.Get());
    m_Registration.sentRow = std::move(row);
    m_LastUpdateTime = m_LastLookTime = MonotonicSeconds();
}

void MasterServerInterface::SendRegistration() {
    ForgetRow();
    SendRow(MakeRow());
    const auto number = [&](Column column) { return std::get<int>(m_Registration.sentRow[column]); };
    NetworkLog("Sent host registration to master server, registering a %sNAT assisted game as\n \"%s\", %d, %d, "
               "%spassword protected, \"%s\"",
               number(kNat) ? "" : "non-", m_Registration.gameName, number(kPlayers), number(kPlayerLimit),
               number(kPassword) ? "" : "not ", m_Registration.comment);
}

void MasterServerInterface::SendHostUpdate() {
    m_LastLookTime = MonotonicSeconds();
    if (m_Registration.gameType.empty() || m_Registration.isPending || !PrepareRegistration()) return;
    TableRow row = MakeRow();
    if (row == m_Registration.sentRow) return;
    SendRow(std::move(row));
    if (m_Registration.identifier)
        NetworkInfo("Sent host update to master server with identifier %d", *m_Registration.identifier);
    else
        NetworkInfo("Sent new host update to master server");
}

void MasterServerInterface::UnregisterHost() {
    if (!m_Registration.sentRow.empty())
        GetNetworkManager().GetPeer().Send(
            WriteRowRemoval(m_Registration.gameType, m_Registration.identifier.value_or(UINT32_MAX)), m_Address.Get());
    if (m_Registration.isPending) GetNetworkManager().GetPeer().CloseConnection(m_Address.Get());
    m_Registration = {};
}

void MasterServerInterface::ForgetRow() {
    m_Registration.sentRow.clear();
    m_Registration.identifier.reset();
    m_Registration.isPending = false;
}

// The list

void MasterServerInterface::QueryHostList(std::string gameType) {
    m_LastQueryTime = MonotonicSeconds();
    if (m_IsQueryPending) return;
    if (gameType.empty()) return NetworkError("Empty game type given in QueryHostList(), aborting query.");
    m_QueriedType = std::move(gameType);
    if (!m_Address.Resolve()) return;
    if (m_QueryPeer.IsConnected(m_Address.Get())) return SendQuery();

    m_QueryPeer.Shutdown();
    m_QueryPeer.SetTimeouts(GetNetworkManager().GetPeer().GetTimeouts());
    if (!m_QueryPeer.Start(0)) return TellFailure(kCannotOpenConnection);
    m_IsQueryPending = m_QueryPeer.Connect(m_Address.Get());
    if (m_IsQueryPending) return;
    NetworkError("Internal error while attempting to connect to master server.");
    TellFailure(kIncorrectParameters);
}

void MasterServerInterface::SendQuery() {
    m_IsQueryPending = false;
    m_QueryPeer.Send(WriteTableQuery(m_QueriedType), m_Address.Get());
}

void MasterServerInterface::ReceiveHostList(BitReader body) {
    NetworkInfo("Incoming host list query response from master server.");
    m_HostList.clear();
    for (const TableRow& row : ReadTable(body)) {
        if (std::optional<HostData> host = ReadHost(row, m_QueriedType)) {
            m_HostList.push_back(std::move(*host));
            Tell(kHostListEntryReceived);
        } else
            NetworkError("Received malformed data in the host list from the master server\n");
    }
}

void MasterServerInterface::Disconnect() { ClosePeer(kDisconnectMilliseconds); }

void MasterServerInterface::ClosePeer(int blockMilliseconds) {
    m_QueryPeer.Shutdown(blockMilliseconds);
    m_IsQueryPending = false;
}

void MasterServerInterface::ResetNetworkState() {
    ClosePeer(kCloseMilliseconds);
    m_HostList.clear();
}

// Messages

void MasterServerInterface::NetworkUpdate() {
    const bool isRegistered = !m_Registration.sentRow.empty();
    if (isRegistered && m_UpdateInterval > 0 && m_Registration.gameName.size() > 1 &&
        MonotonicSeconds() - m_LastLookTime > m_UpdateInterval)
        SendHostUpdate();

    if (!m_QueryPeer.IsActive()) return;
    if (!isRegistered && !m_Registration.isPending && MonotonicSeconds() - m_LastQueryTime > kLongestIdleQuery)
        return ClosePeer(kIdleMilliseconds);
    m_QueryPeer.Update();
    while (const std::optional<NetworkPacket> packet = m_QueryPeer.Receive()) HandleMessage(*packet, m_QueryPeer);
    m_QueryPeer.Flush();
}

void MasterServerInterface::HandleMessage(const NetworkPacket& packet, const NetworkPeer& peer) {
    const bool isOfQuery = &peer == &m_QueryPeer;
    NetworkMessage message(packet.bytes);
    switch (message.id) {
    case kEventConnectionAccepted:
        NetworkInfo("Connected to master server at %s", packet.sender);
        if (isOfQuery) return SendQuery();
        if (m_Registration.isPending) SendRegistration();
        return;
    case kEventConnectionFailed:
    case kEventAlreadyConnected:
    case kEventNoFreeConnections:
    case kEventDisconnected:
    case kEventConnectionLost:
    case kEventBanned:
    case kEventInvalidPassword: return HandleFailure(message.id, isOfQuery);
    case kMessageTableContents: return ReceiveHostList(message.body);
    case kMessageUnknownTable: return NetworkError("Unkown game type");
    case kMessageWrongTablePassword: return NetworkError("Incorrect master server password");
    case kMessageHostIdentifier:
        m_Registration.identifier = message.body.ReadUInt32();
        NetworkInfo("Received identifier %u from master server", *m_Registration.identifier);
        return Tell(kRegistrationSucceeded);
    case kMessageRedirection: return Redirect(message.body, isOfQuery);
    case kMessageMasterNotice:
        if (const std::string text = message.body.ReadString(message.body.ReadUInt32()); !text.empty())
            NetworkNotice("Message from master server: %s", text);
        return;
    default: NetworkError("Unknown message from master server (%s) %d", packet.sender, message.id);
    }
}

void MasterServerInterface::HandleFailure(MessageID event, bool isOfQuery) {
    if (isOfQuery)
        m_IsQueryPending = false;
    else
        ForgetRow();

    if (event == kEventConnectionLost && !isOfQuery && GetNetworkManager().IsServer()) {
        NetworkInfo("Lost connection to master server, reconnecting and resending host info");
        return SendHostUpdate();
    }
    switch (event) {
    case kEventDisconnected: NetworkInfo("Disconnected from master server"); break;
    case kEventConnectionLost: NetworkError("Connection with master server lost"); break;
    case kEventBanned: NetworkError("Temporarily banned from the master server"); break;
    case kEventAlreadyConnected:
        NetworkError(
            "Already connected to the master server, the server probably hasn't cleaned up because of an abrupt "
            "disconnection.");
        break;
    default: NetworkError("Failed to connect to master server at %s", m_Address.Get());
    }
    if (event == kEventDisconnected || event == kEventConnectionLost)
        BroadcastToActiveGameObjects("OnDisconnectedFromMasterServer", int{event});
    else
        TellFailure(event);
}

void MasterServerInterface::Redirect(BitReader body, bool isOfQuery) {
    const SystemAddress master = body.ReadAddress(), facilitator = body.ReadAddress();
    if (!body.IsOk()) return NetworkError("Received a malformed redirection from the master server");
    NetworkInfo("Redirecting master server host %s to %s", isOfQuery ? "list queries" : "updates", master);
    NetworkInfo("Changing facilitator location to %s", facilitator);
    NetworkManager& network = GetNetworkManager();
    network.ChangeFacilitator(facilitator);
    network.GetPeer().CloseConnection(m_Address.Get());
    ClosePeer(0);
    m_Address.Set(master);
    ForgetRow();
    SendHostUpdate();
    if (isOfQuery) QueryHostList(m_QueriedType);
}

IMPLEMENT_CLASS(MasterServerInterface)

} // namespace Nuvak
