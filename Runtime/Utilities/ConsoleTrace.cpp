#include "Runtime/Utilities/ConsoleTrace.h"

#include "Runtime/Utilities/LogReporter.h"

#include <cstdarg>

#include <unistd.h>

namespace Nuvak {

void ConsoleTrace(const char* format, ...) {
    std::FILE* stream = GetConsoleOutputStream();
    if (!stream || isatty(fileno(stream))) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stream, format, arguments);
    va_end(arguments);
    std::fflush(stream);
}

} // namespace Nuvak
