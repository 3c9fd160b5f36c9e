#include "Runtime/NetworkKit/SystemAddress.h"

#include "Runtime/Utilities/Text.h"

#include <enet/enet.h>

#include <cstdio>
#include <utility>

#include <ifaddrs.h>
#include <net/if.h>

namespace Nuvak {

SystemAddress SystemAddress::Resolve(const std::string& hostName, int port) {
    ENetAddress found;
    if (hostName.empty() || !std::in_range<uint16_t>(port) || enet_address_set_host(&found, hostName.c_str()) != 0)
        return {};
    return {ntohl(found.host), static_cast<uint16_t>(port)};
}

std::string SystemAddress::GetHostText() const {
    return FormatString("%u.%u.%u.%u", host >> 24, host >> 16 & 0xFF, host >> 8 & 0xFF, host & 0xFF);
}

std::string SystemAddress::ToString() const {
    return IsAssigned() ? GetHostText() + ":" + std::to_string(port) : "UNASSIGNED_SYSTEM_ADDRESS";
}

std::vector<std::string> GetLocalIPs() {
    constexpr size_t kMostAddresses = 10;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) {
        std::perror("Error getting interface addresses");
        return {};
    }
    std::vector<std::string> addresses;
    for (const ifaddrs* entry = interfaces; entry && addresses.size() < kMostAddresses; entry = entry->ifa_next) {
        if (!(entry->ifa_flags & IFF_UP) || !entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        const uint32_t host = ntohl(reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr);
        if (host != INADDR_LOOPBACK) addresses.push_back(SystemAddress{host}.GetHostText());
    }
    freeifaddrs(interfaces);
    return addresses;
}

} // namespace Nuvak
