#include "Runtime/Utilities/CallStack.h"

#ifdef HAS_BACKTRACE
#include <backtrace.h>
#endif
#include <execinfo.h>

#include <cstdint>

namespace Nuvak {

CallStack::CallStack() { backtrace(m_ReturnAddresses.data(), static_cast<int>(m_ReturnAddresses.size())); }

#ifdef HAS_BACKTRACE

namespace {

struct Search {
    bool (*isWanted)(std::string_view file);
    std::optional<SourceLine> found;
};

void IgnoreError(void*, const char*, int) {}

/// Called for an address, and again for each function that its code was inlined into, until it answers 1.
int VisitLine(void* data, uintptr_t, const char* path, int line, const char*) {
    Search& search = *static_cast<Search*>(data);
    std::string_view file = path ? path : "";
    constexpr std::string_view kUp = "../";
    if (const size_t up = file.rfind(kUp); up != file.npos) file.remove_prefix(up + kUp.size()); // from a build folder
    if (search.isWanted(file)) search.found = SourceLine{file, line};
    return search.found.has_value();
}

} // namespace

std::optional<SourceLine> CallStack::FindLine(bool (*isWanted)(std::string_view file)) const {
    static backtrace_state* const tables = backtrace_create_state(nullptr, true, IgnoreError, nullptr);
    if (!tables) return std::nullopt;

    Search search = {isWanted, std::nullopt};
    for (void* address : m_ReturnAddresses) // the call is the instruction before
        if (address && !search.found)
            backtrace_pcinfo(tables, reinterpret_cast<uintptr_t>(address) - 1, VisitLine, IgnoreError, &search);
    return search.found;
}

#else

std::optional<SourceLine> CallStack::FindLine(bool (*)(std::string_view)) const { return std::nullopt; }

#endif

} // namespace Nuvak
