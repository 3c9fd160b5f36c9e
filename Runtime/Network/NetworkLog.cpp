#include "Runtime/Network/NetworkLog.h"

#include "Runtime/Network/NetworkManager.h"

namespace Nuvak {

NetworkLogLevel GetNetworkLogLevel() {
    const NetworkManager* network = GetManager<NetworkManager>();
    return network ? network->GetLogLevel() : NetworkLogLevel::Off;
}

void NetworkLogFormat::Report(LogMode mode, std::initializer_list<std::string> arguments) const {
    std::string line;
    std::string_view rest = text;
    for (const std::string& argument : arguments) {
        const size_t mark = rest.find('%');
        line.append(rest.substr(0, mark)).append(argument);
        rest = rest.substr(mark + 2);
    }
    ReportMessage(line.append(rest), mode, 0, where);
}

} // namespace Nuvak
