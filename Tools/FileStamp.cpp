#include "Tools/FileStamp.h"

#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <filesystem>

#include <sys/stat.h>

namespace Nuvak {

extern const char* const kImportersBuilt; // CMakeLists.txt makes the file that has it

std::string StampFile(const std::string& path) {
    const std::string fullPath = std::filesystem::absolute(MakeAbsolutePath(path)).lexically_normal();
    struct stat status;
    if (stat(fullPath.c_str(), &status) != 0) return fullPath + "\n";
    // Unlike the time of modification, this one can't be set back by a copy or an archive.
    return fullPath + FormatString(" %ld %ld.%09ld\n", status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec);
}

std::string StampFiles(const std::string& path) {
    if (!IsDirectory(path)) return StampFile(path);
    std::set<std::string> entries;
    ListFolder(path, entries);
    std::string stamps;
    for (const std::string& entry : entries) stamps += StampFiles(entry);
    return stamps;
}

std::string StampThisProgram() { return StampFile("/proc/self/exe"); }

std::string StampImporters() { return kImportersBuilt; }

} // namespace Nuvak
