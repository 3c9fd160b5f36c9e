// Tells whether files have changed without reading them.
#pragma once

#include <string>

namespace Nuvak {

/// A line with a file's path, size and time of change; with the path alone when there is no such file.
std::string StampFile(const std::string& path);
/// The lines of all files in a folder and below it, but for hidden and temporary ones; or that of a single file.
std::string StampFiles(const std::string& path);
/// What it made before is void once the program itself changes.
std::string StampThisProgram();
/// Stays the same when only the game's scripts have changed in it.
std::string StampImporters();

} // namespace Nuvak
