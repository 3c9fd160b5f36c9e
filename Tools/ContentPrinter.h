#pragma once

#include <string>

namespace Nuvak {

/// A file of the Data folder as the texts that it was built from. Other files that it points into are read from the
/// same folder. Throws std::runtime_error when one of them is missing or damaged.
std::string PrintDataFile(const std::string& path);

} // namespace Nuvak
