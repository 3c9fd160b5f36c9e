#pragma once

#include <string>

namespace Nuvak {
inline namespace Tests {

/// The root of the checkout that this program was built from.
std::string GetSourceFolder();

} // namespace Tests
} // namespace Nuvak
