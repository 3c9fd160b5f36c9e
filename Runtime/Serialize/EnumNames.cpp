#include "Runtime/Serialize/EnumNames.h"

#include <algorithm>
#include <cctype>

namespace Nuvak {

/// The length of the words that all names begin with. What is left of each begins with a capital.
static size_t MeasureSharedWords(std::span<const EnumName> names) {
    const std::string_view first = names.front().name;
    if (names.size() == 1) return first.starts_with('k');
    size_t length = first.size();
    const auto beginsWord = [&](const EnumName& other) {
        return other.name.size() > length && other.name.starts_with(first.substr(0, length)) &&
               std::isupper(other.name[length]);
    };
    while (length > 0 && !std::ranges::all_of(names, beginsWord)) --length;
    return length;
}

std::vector<EnumName> EnumSpelling::Parse(std::string_view spelling, std::span<const int64_t> values) {
    spelling.remove_prefix(spelling.find("= ") + 3); // and the bracket
    spelling.remove_suffix(2);
    std::vector<EnumName> names;
    for (const int64_t value : values) {
        const std::string_view item = spelling.substr(0, spelling.find(", "));
        spelling.remove_prefix(std::min(spelling.size(), item.size() + 2));
        const std::string_view name = item.substr(item.find_last_of(":)") + 1);
        const bool isName = !name.empty() && std::isalpha(name[0]) && !name.ends_with("Count");
        if (isName && !std::ranges::count(names, value, &EnumName::value)) names.push_back({name, value});
    }
    if (names.empty()) return names;
    const size_t sharedLength = MeasureSharedWords(names);
    for (EnumName& entry : names) entry.name.remove_prefix(sharedLength);
    return names;
}

} // namespace Nuvak
