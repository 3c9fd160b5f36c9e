#pragma once

#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

/// Lines in the log, with the place that wrote them. Convert::ToText and Script::Describe make texts of other things.
namespace Debug {

inline void Log(std::string_view text, std::source_location where = std::source_location::current()) {
    ReportMessage(text, kLogMessage, 0, where);
}
inline void LogWarning(std::string_view text, std::source_location where = std::source_location::current()) {
    ReportMessage(text, kLogScriptWarning, 0, where);
}
inline void LogError(std::string_view text, std::source_location where = std::source_location::current()) {
    ReportMessage(text, kLogScriptError, 0, where);
}

} // namespace Debug

/// Short for Debug::Log.
inline void print(std::string_view text, std::source_location where = std::source_location::current()) {
    Debug::Log(text, where);
}

} // namespace Nuvak
