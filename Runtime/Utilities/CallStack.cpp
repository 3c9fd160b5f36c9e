#include "Runtime/Utilities/CallStack.h"

#include <backtrace.h>
#include <execinfo.h>

#include <cstdint>

namespace Nuvak {

namespace {

struct Search {
    bool (*isWanted)(std::string_view file);
    std::optional<SourceLine> found;
};

void IgnoreError(void*, const char*, int) {}

/// Compilers that share a cache leave the paths of other checkouts in the tables. Where the source folder ends in such
/// a path isn't known, so each of its folders is tried.
std::string_view FindWantedFile(std::string_view path, const Search& search) {
    constexpr std::string_view kOwnFolder = SOURCE_FOLDER "/", kUp = "../";
    const size_t up = path.rfind(kUp); // from a build folder
    if (up != path.npos || path.starts_with(kOwnFolder)) {
        path.remove_prefix(up != path.npos ? up + kUp.size() : kOwnFolder.size());
        return search.isWanted(path) ? path : "";
    }
    for (size_t slash = path.find('/'); slash != path.npos; slash = path.find('/', slash + 1))
        if (search.isWanted(path.substr(slash + 1))) return path.substr(slash + 1);
    return "";
}

/// Called for an address, and again for each function that its code was inlined into, until it answers 1.
int VisitLine(void* data, uintptr_t, const char* path, int line, const char*) {
    Search& search = *static_cast<Search*>(data);
    const std::string_view file = FindWantedFile(path ? path : "", search);
    if (!file.empty()) search.found = SourceLine{file, line};
    return search.found.has_value();
}

} // namespace

CallStack::CallStack() { backtrace(m_ReturnAddresses.data(), static_cast<int>(m_ReturnAddresses.size())); }

std::optional<SourceLine> CallStack::FindLine(bool (*isWanted)(std::string_view file)) const {
    static backtrace_state* const tables = backtrace_create_state(nullptr, true, IgnoreError, nullptr);
    if (!tables) return std::nullopt;

    Search search = {isWanted, std::nullopt};
    for (void* address : m_ReturnAddresses) // the call is the instruction before
        if (address && !search.found)
            backtrace_pcinfo(tables, reinterpret_cast<uintptr_t>(address) - 1, VisitLine, IgnoreError, &search);
    return search.found;
}

} // namespace Nuvak
