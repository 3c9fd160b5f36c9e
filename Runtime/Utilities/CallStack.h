#pragma once

#include <array>
#include <optional>
#include <string_view>

namespace Nuvak {

struct SourceLine {
    std::string_view file; ///< below the source folder
    int line = -1;
};

/// The innermost calls that led to where it was made. Making one is quick; the first search reads the program's line
/// tables.
class CallStack {
public:
    CallStack();

    /// The innermost line in a file that is wanted. None without line tables, or libbacktrace to read them.
    std::optional<SourceLine> FindLine(bool (*isWanted)(std::string_view file)) const;

private:
    std::array<void*, 16> m_ReturnAddresses = {};
};

} // namespace Nuvak
