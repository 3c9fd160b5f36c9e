// Typos are the commonest mistake, so messages about a wrong name end in the right one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

/// Says which of the possible names is the nearest to a wrong one, or which there are: " Did you mean 'm_Mass'?"
std::string SuggestName(std::string_view name, const std::vector<std::string>& possible);

} // namespace Nuvak
