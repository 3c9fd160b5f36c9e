#include "Platform/Folders.h"

#include "Runtime/Utilities/LogReporter.h"

#include <cstdlib>
#include <filesystem>
#include <pwd.h>
#include <unistd.h>

namespace {

std::filesystem::path HomeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

/// The program's folder below the one that `variable` names, or below `usual` in the home folder. A relative path in
/// the variable doesn't count.
std::filesystem::path UserFolder(const char* variable, const char* usual) {
    const char* base = std::getenv(variable);
    return (base && *base == '/' ? std::filesystem::path(base) : HomeFolder() / usual) / "nuvak";
}

std::string MakeFolder(const std::filesystem::path& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) ReportMessage("Can't make the folder " + folder.string() + ": " + error.message());
    return folder.lexically_normal();
}

} // namespace

std::string GetBundlePath() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

std::string GetDocumentsPath() { return MakeFolder(UserFolder("XDG_DATA_HOME", ".local/share") / "Documents"); }

std::string GetCachesPath() { return MakeFolder(UserFolder("XDG_CACHE_HOME", ".cache")); }

std::string GetPreferencesPath() {
    return MakeFolder(UserFolder("XDG_DATA_HOME", ".local/share")) + "/preferences.txt";
}
