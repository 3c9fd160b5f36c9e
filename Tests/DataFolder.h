#pragma once

#include "Tests/TemporaryFolder.h"

#include <map>
#include <string_view>

namespace Nuvak {
inline namespace Tests {

/// A Data folder for the player, built from one text with everything that the folder Content holds otherwise, and
/// the game's built-in resources. Throws std::runtime_error with the mistakes in the text.
class DataFolder : public TemporaryFolder {
public:
    /// Of the game's own content instead: a copy of what the data tool builds once for all tests, beside them.
    DataFolder();
    /// Also has those assets of the game whose paths hold one of the `borrowed` texts. `files` are for
    /// importers: {{"Animations/Walk.clip", "wrap: Loop"}}.
    explicit DataFolder(std::string_view content, std::initializer_list<std::string_view> borrowed = {},
                        const std::map<std::string, std::string>& files = {});
};

} // namespace Tests
} // namespace Nuvak
