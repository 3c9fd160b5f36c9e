#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Nuvak {

/// An IPv4 address and a port, both as plain numbers. It starts unassigned.
struct SystemAddress {
    uint32_t host = 0xFFFFFFFF;
    uint16_t port = 0xFFFF;

    /// Of a dotted address or a name, which may take the system a while to look up. Unassigned when there is none.
    static SystemAddress Resolve(const std::string& hostName, int port);

    bool IsAssigned() const { return *this != SystemAddress(); }
    bool operator==(const SystemAddress&) const = default;

    /// "192.168.0.7"
    std::string GetHostText() const;
    /// "192.168.0.7:25000"
    std::string ToString() const;
};

/// The dotted addresses of this machine's interfaces that are up, without 127.0.0.1. Ten at most.
std::vector<std::string> GetLocalIPs();

} // namespace Nuvak
