// Where the program and its user's files are, as absolute paths without a slash at the end. The user's folders follow
// the XDG rules, so XDG_DATA_HOME and XDG_CACHE_HOME move them, and are made when they are asked for; one that can't be
// made is reported, and writing below it then fails.
#pragma once

#include <memory>
#include <string>

namespace Nuvak {

/// The folder of the running program.
std::string GetBundlePath();

/// Each product keeps its user's files in folders of this name, made safe; "nuvak" for an empty one.
void SetUserFolderName(std::string name);

/// What the user would miss: levels, replays, screenshots.
std::string GetDocumentsPath();

/// What can be fetched or computed again.
std::string GetCachesPath();

/// The file that Preferences keeps, beside the documents.
std::string GetPreferencesPath();

/// The path as people write it, with "~" for their home folder.
std::string DescribePath(const std::string& path);

/// While it lives, all of the user's files are in another folder: "preferences.txt", "Documents" and "Caches".
class OtherHome {
public:
    /// An empty folder that goes with this object. Throws std::runtime_error when none can be made.
    OtherHome();
    explicit OtherHome(const std::string& absolutePath);
    ~OtherHome();
    OtherHome(const OtherHome&) = delete;
    OtherHome& operator=(const OtherHome&) = delete;

    /// A temporary folder for a user who has none that could be used, with a line in the log; otherwise null. It stays,
    /// so that nothing made in it is lost at once. Throws std::runtime_error when it can't be made either.
    static std::unique_ptr<OtherHome> ReplaceMissing();
    /// The missing one, while another stands in for it; otherwise empty.
    static const std::string& GetMissing();

private:
    std::string m_Before, m_MissingBefore;
    bool m_IsTemporary = false;
};

} // namespace Nuvak
