#include "Platform/Folders.h"

#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"

#include <cstdlib>
#include <filesystem>
#include <pwd.h>
#include <unistd.h>
#include <utility>

namespace Nuvak {

namespace {

constexpr const char* kDocuments = "Documents";

std::filesystem::path HomeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

std::string& GetUserFolderName() {
    static std::string name = "nuvak";
    return name;
}

/// The product's folder below the one that `variable` names, or below `usual` in the home folder. A relative path in
/// the variable doesn't count.
std::filesystem::path UserFolder(const char* variable, const char* usual) {
    const char* base = std::getenv(variable);
    return (base && *base == '/' ? std::filesystem::path(base) : HomeFolder() / usual) / GetUserFolderName();
}

std::string MakeFolder(const std::filesystem::path& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) ReportMessage("Can't make the folder " + folder.string() + ": " + error.message());
    return folder.lexically_normal();
}

/// Empty without an OtherHome.
std::string& GetOtherHomePath() {
    static std::string path;
    return path;
}

/// What it stands in for, if the user has no home that could be used.
std::string& GetMissingHomePath() {
    static std::string path;
    return path;
}

std::filesystem::path UserDataFolder() {
    if (!GetOtherHomePath().empty()) return GetOtherHomePath();
    return UserFolder("XDG_DATA_HOME", ".local/share");
}

/// One that has been used is worth reading, even if nothing can be written to it any more.
bool IsUsable(const std::string& documents) {
    if (!MakeDirectoryTree(documents)) return false;
    std::error_code error;
    const bool isEmpty = std::filesystem::is_empty(documents, error);
    return access(documents.c_str(), W_OK) == 0 || !(isEmpty || error);
}

std::string MakeTemporaryFolder() {
    std::error_code error;
    std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    if (error) folder = "/tmp"; // TMPDIR names none
    std::string path = std::filesystem::absolute(folder / "nuvak-home-XXXXXX");
    if (!mkdtemp(path.data())) throw std::system_error(errno, std::generic_category(), "Can't make " + path);
    return path;
}

} // namespace

std::string GetBundlePath() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

void SetUserFolderName(std::string name) {
    constexpr size_t kLongest = 200;
    if (name.empty()) name = "nuvak";
    for (char& letter : name)
        if (letter == '/' || static_cast<unsigned char>(letter) < ' ') letter = '_';
    if (name[0] == '.') name[0] = '_'; // neither hidden nor the folder above
    GetUserFolderName() = name.substr(0, kLongest);
}

std::string GetDocumentsPath() { return MakeFolder(UserDataFolder() / kDocuments); }

std::string GetCachesPath() {
    return MakeFolder(GetOtherHomePath().empty() ? UserFolder("XDG_CACHE_HOME", ".cache")
                                                 : UserDataFolder() / "Caches");
}

std::string GetPreferencesPath() { return std::filesystem::path(MakeFolder(UserDataFolder())) / "preferences.txt"; }

std::string DescribePath(const std::string& path) {
    const std::string home = HomeFolder() / "";
    return path.starts_with(home) ? "~/" + path.substr(home.size()) : path;
}

OtherHome::OtherHome() : OtherHome(MakeTemporaryFolder()) { m_IsTemporary = true; }

OtherHome::OtherHome(const std::string& absolutePath)
    : m_Before(std::exchange(GetOtherHomePath(), absolutePath)),
      m_MissingBefore(std::exchange(GetMissingHomePath(), "")) {}

OtherHome::~OtherHome() {
    const std::string path = std::exchange(GetOtherHomePath(), m_Before);
    GetMissingHomePath() = m_MissingBefore;
    if (m_IsTemporary) RemovePath(path);
}

std::unique_ptr<OtherHome> OtherHome::ReplaceMissing() {
    const std::string missing = UserDataFolder();
    if (IsUsable(JoinPath(missing, kDocuments))) return nullptr;
    const std::string path = MakeTemporaryFolder();
    ReportMessage("Can't write to the folder " + missing + ". What you do in the game is kept in " + path);
    auto home = std::make_unique<OtherHome>(path);
    GetMissingHomePath() = missing;
    return home;
}

const std::string& OtherHome::GetMissing() { return GetMissingHomePath(); }

} // namespace Nuvak
