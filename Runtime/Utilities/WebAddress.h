// The parts of addresses.
#pragma once

#include <string>
#include <string_view>

namespace Nuvak {

/// Whether it begins with "http://" or "https://", and has neither blanks nor control characters.
bool IsWebAddress(std::string_view url);
/// A text as one name of a path, or one value of a query: all but letters, digits and "-._~" become "%XX".
std::string EscapeForAddress(std::string_view text);
/// The address of a local file, from its absolute path.
std::string ToFileAddress(std::string_view path);

/// Without the "name:password@" before its host.
std::string RemoveCredentials(std::string url);
/// What follows the last '/', up to a query.
std::string GetFileNameOfAddress(std::string_view url);

} // namespace Nuvak
