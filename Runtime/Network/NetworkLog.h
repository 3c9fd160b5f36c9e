// The network's reports, by the manager's debug level. Each `%` and the letter after it stand for the next argument,
// whatever its type. Arguments become text only when the line is written, so a report in a hot path costs a comparison.
#pragma once

#include "Runtime/Utilities/LogReporter.h"

#include <initializer_list>

namespace Nuvak {

enum class NetworkLogLevel : int { Off, Informational, Full };

NetworkLogLevel GetNetworkLogLevel();

struct NetworkLogFormat {
    NetworkLogFormat(const char* text, std::source_location where = std::source_location::current())
        : text(text), where(where) {}

    void Report(LogMode mode, std::initializer_list<std::string> arguments) const;

    template <class T> static std::string ToText(const T& value) {
        if constexpr (requires { value.ToString(); })
            return value.ToString();
        else if constexpr (requires { std::string(value); })
            return std::string(value);
        else
            return std::to_string(value);
    }

    const char* text;
    std::source_location where;
};

void NetworkError(NetworkLogFormat format, const auto&... arguments) {
    format.Report(kLogError, {NetworkLogFormat::ToText(arguments)...});
}
/// At every level.
void NetworkNotice(NetworkLogFormat format, const auto&... arguments) {
    format.Report(kLogMessage, {NetworkLogFormat::ToText(arguments)...});
}
void NetworkInfo(NetworkLogFormat format, const auto&... arguments) {
    if (GetNetworkLogLevel() >= NetworkLogLevel::Informational) NetworkNotice(format, arguments...);
}
void NetworkLog(NetworkLogFormat format, const auto&... arguments) {
    if (GetNetworkLogLevel() >= NetworkLogLevel::Full) NetworkNotice(format, arguments...);
}

} // namespace Nuvak
