// What the driver says that it can do beyond its version.
#pragma once

#include <string_view>

namespace Nuvak {

/// Whether `word` stands in a list of words with spaces between them.
bool FindWordInList(std::string_view list, std::string_view word);

/// Asks the driver once, as soon as it answers.
bool HasGLExtension(std::string_view name);

} // namespace Nuvak
