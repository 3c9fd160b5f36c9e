#pragma once

#include "Runtime/Network/NetworkViewID.h"

namespace Nuvak {

/// Views, and calls through them, belong to one of 32 groups, which can be switched off.
using GroupMask = uint32_t;
inline constexpr GroupMask kAllGroups = ~GroupMask{0};

constexpr bool IsGroup(int group) { return group >= 0 && group < 32; }
constexpr GroupMask GetGroupBit(int group) { return IsGroup(group) ? GroupMask{1} << group : 0; }

/// The way to another peer.
struct Route {
    SystemAddress address;
    bool isProxied = false; ///< a client whom this server reaches through the proxy

    bool operator==(const Route&) const = default;
    std::string ToString() const { return address.ToString(); }
};

/// Those who get one message.
struct Recipients {
    std::vector<SystemAddress> direct, proxied;

    void Add(const Route& route) { (route.isProxied ? proxied : direct).push_back(route.address); }
    bool IsEmpty() const { return direct.empty() && proxied.empty(); }
    void Clear() {
        direct.clear();
        proxied.clear();
    }
};

/// A server has one for each client, a client one for the server.
struct ConnectedPlayer {
    NetworkPlayer id;
    size_t index; ///< of what every view notes about this player; the next player gets it again
    Route route;
    uint64_t guid = 0;
    GroupMask receivedGroups = kAllGroups, sentGroups = kAllGroups;
    int batchCount = 0;           ///< of view IDs
    bool isDisconnecting = false; ///< while scripts are told

    bool IsReceivingEnabled(int group) const { return receivedGroups & GetGroupBit(group); }
    bool IsSendingEnabled(int group) const { return (sentGroups & GetGroupBit(group)) && !isDisconnecting; }
};

} // namespace Nuvak
