#include "Runtime/Utilities/CallStack.h"

#include <backtrace.h>
#include <execinfo.h>

#include <cstdint>

namespace {

struct Search {
    std::string_view sourceFolder;
    bool (*isWanted)(std::string_view file);
    std::optional<SourceLine> found;
};

void IgnoreError(void*, const char*, int) {}

/// Called for an address, and again for each function that its code was inlined into, until it answers 1.
int VisitLine(void* data, uintptr_t, const char* path, int line, const char*) {
    Search& search = *static_cast<Search*>(data);
    std::string_view file = path ? path : "";
    if (file.empty() || !file.starts_with(search.sourceFolder)) return 0;
    file.remove_prefix(search.sourceFolder.size());
    if (search.isWanted(file)) search.found = SourceLine{file, line};
    return search.found.has_value();
}

/// The source folder as the line tables spell it, which this file's own entry tells.
std::string_view FindSourceFolder(backtrace_state* tables) {
    std::string_view thisPath;
    const auto keepPath = [](void* data, uintptr_t, const char* path, int, const char*) {
        if (path) *static_cast<std::string_view*>(data) = path;
        return 0;
    };
    backtrace_pcinfo(tables, reinterpret_cast<uintptr_t>(&IgnoreError), keepPath, IgnoreError, &thisPath);
    return thisPath.substr(0, thisPath.rfind("Runtime/Utilities/"));
}

} // namespace

CallStack::CallStack() { backtrace(m_ReturnAddresses.data(), static_cast<int>(m_ReturnAddresses.size())); }

std::optional<SourceLine> CallStack::FindLine(bool (*isWanted)(std::string_view file)) const {
    static backtrace_state* const tables = backtrace_create_state(nullptr, true, IgnoreError, nullptr);
    if (!tables) return std::nullopt;
    static const std::string_view sourceFolder = FindSourceFolder(tables);

    Search search = {sourceFolder, isWanted, std::nullopt};
    for (void* address : m_ReturnAddresses) // the call is the instruction before
        if (address && !search.found)
            backtrace_pcinfo(tables, reinterpret_cast<uintptr_t>(address) - 1, VisitLine, IgnoreError, &search);
    return search.found;
}
