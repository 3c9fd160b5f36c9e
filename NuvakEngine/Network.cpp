#include "NuvakEngine/Network.h"

#include <charconv>

namespace Nuvak {

namespace Network {

NetworkConnectionError Connect(const HostData& host, const std::string& password) {
    return host.useNat ? ConnectByGUID(host.guid, password)
                       : GetNetworkManager().ConnectToAny(host.ip, host.port, password);
}

NetworkConnectionError ConnectByGUID(const std::string& guid, const std::string& password) {
    uint64_t number = 0;
    if (std::from_chars(guid.data(), guid.data() + guid.size(), number).ec == std::errc())
        return GetNetworkManager().ConnectThroughNat(number, password);
    NetworkError("Failed to connect because '%s' is not a GUID.", guid);
    return kIncorrectParameters;
}

ScriptArray<NetworkPlayer> GetConnections() {
    ScriptArray<NetworkPlayer> players;
    for (const ConnectedPlayer& player : GetNetworkManager().GetPlayers()) players.Push(player.id);
    return players;
}

} // namespace Network

} // namespace Nuvak
