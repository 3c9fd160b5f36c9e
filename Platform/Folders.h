// Where the program and its user's files are, as absolute paths without a slash at the end. The user's folders follow
// the XDG rules, so XDG_DATA_HOME and XDG_CACHE_HOME move them, and are made when they are asked for; one that can't be
// made is reported, and writing below it then fails.
#pragma once

#include <string>

/// The folder of the running program.
std::string GetBundlePath();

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

private:
    std::string m_Before;
    bool m_IsTemporary = false;
};
