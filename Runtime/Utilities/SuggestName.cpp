#include "Runtime/Utilities/SuggestName.h"

#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <numeric>
#include <ranges>

namespace Nuvak {

/// How many letters must be added, removed or replaced to make one name of the other, when case doesn't count.
static size_t CountDifferences(std::string_view a, std::string_view b) {
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), size_t{0});
    for (size_t i = 0; i < a.size(); ++i) {
        size_t diagonal = std::exchange(row[0], i + 1);
        for (size_t j = 0; j < b.size(); ++j) {
            const size_t replaced = diagonal + (ToLower(a[i]) != ToLower(b[j]));
            diagonal = row[j + 1];
            row[j + 1] = std::min({row[j] + 1, row[j + 1] + 1, replaced});
        }
    }
    return row.back();
}

std::string SuggestName(std::string_view name, const std::vector<std::string>& possible) {
    const auto countDifferences = [&](const std::string& other) { return CountDifferences(name, other); };
    const auto nearest = std::ranges::min_element(possible, {}, countDifferences);
    if (nearest == possible.end()) return "";
    const size_t mostDifferences = name.size() < 4 ? 1 : std::max<size_t>(2, name.size() / 3);
    if (!name.empty() && countDifferences(*nearest) <= mostDifferences) return " Did you mean '" + *nearest + "'?";

    const auto holdsName = [&](const std::string& other) {
        return ToLowerCopy(other).find(ToLowerCopy(std::string(name))) != other.npos;
    };
    if (name.size() > 2 && std::ranges::count_if(possible, holdsName) == 1)
        return " Did you mean '" + *std::ranges::find_if(possible, holdsName) + "'?";

    constexpr size_t kLongestList = 12;
    const bool isLong = possible.size() > kLongestList;
    std::vector<std::string> names = possible;
    if (isLong) std::ranges::stable_sort(names, {}, countDifferences);
    std::string list;
    for (const std::string& other : names | std::views::take(kLongestList)) list += (list.empty() ? "" : ", ") + other;
    return " Possible here: " + list + (isLong ? ", ..." : "");
}

} // namespace Nuvak
