#pragma once

#include <algorithm>
#include <compare>
#include <set>
#include <string>
#include <tuple>
#include <utility>

namespace Nuvak {

namespace Lumora {

struct ShaderError {
    int line = 0; // 0 or -1 when it concerns no single line
    std::string message;
    bool isWarning = false;
    std::string hint = {}; ///< what would be right

    /// The same message for the same line is the same error.
    auto operator<=>(const ShaderError& other) const {
        return std::tie(line, message) <=> std::tie(other.line, other.message);
    }
};

/// What was found wrong with one shader text, by line.
class ShaderErrors {
public:
    void AddError(std::string message, int line, std::string hint = {}) {
        m_Entries.insert({line, std::move(message), false, std::move(hint)});
    }
    void AddWarning(std::string message, int line) { m_Entries.insert({line, std::move(message), true}); }

    /// Whether an entry is more than a warning.
    bool HasErrors() const {
        return std::ranges::any_of(m_Entries, [](const ShaderError& entry) { return !entry.isWarning; });
    }
    const std::set<ShaderError>& Entries() const { return m_Entries; }

private:
    std::set<ShaderError> m_Entries;
};

} // namespace Lumora

} // namespace Nuvak
