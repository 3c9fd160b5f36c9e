// Paths are byte strings with '/' between names.
#pragma once

#include <string>
#include <string_view>

namespace Nuvak {

/// What relative paths start from. Set once during start-up, before there are other threads.
void SetCurrentDirectory(std::string path);
const std::string& GetCurrentDirectory();

bool IsAbsolutePath(std::string_view path);
std::string MakeAbsolutePath(std::string_view path);

/// Both with exactly one separator between them; when one is empty, the other alone.
std::string JoinPath(std::string_view a, std::string_view b, char separator = '/');

/// "level.bytes" from "level" and "bytes"; the path alone when the extension is empty.
std::string AddExtension(std::string_view path, std::string_view extension);
std::string StripExtension(std::string_view path);
/// What follows the last '.' of the last name, or nothing.
std::string GetExtension(std::string_view path);

/// What follows the last '/', and what comes before it.
std::string GetFileNamePart(std::string_view path);
std::string GetParentPath(std::string_view path);

void ConvertBackslashesToSlashes(std::string& path);

} // namespace Nuvak
