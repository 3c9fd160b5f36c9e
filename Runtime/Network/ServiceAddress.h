#pragma once

#include "Runtime/Network/NetworkLog.h"
#include "Runtime/NetworkKit/SystemAddress.h"

namespace Nuvak {

/// Where a service outside of the game runs: on this machine, unless a script says otherwise. The name is looked up
/// when the service is first needed; until then no packet counts as coming from it.
class ServiceAddress {
public:
    ServiceAddress(int port, const char* failure) : m_Port(port), m_Failure(failure) {}

    void Set(std::string hostName, int port) {
        m_HostName = std::move(hostName);
        m_Port = port;
        m_Address = {};
    }
    void Set(SystemAddress address) { m_Address = address; }

    /// False, with an error in the log, when the name has no address.
    bool Resolve() {
        if (!m_Address.IsAssigned()) m_Address = SystemAddress::Resolve(m_HostName, m_Port);
        if (!m_Address.IsAssigned()) NetworkError(m_Failure);
        return m_Address.IsAssigned();
    }
    SystemAddress Get() const { return m_Address; }

private:
    std::string m_HostName = "localhost";
    int m_Port;
    const char* m_Failure;
    SystemAddress m_Address;
};

} // namespace Nuvak
