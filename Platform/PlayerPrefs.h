// Small named values that survive restarts: settings, records, what the player has reached. They live in one text file,
// a line each, such as `int Screenmanager Resolution Width=1024`. A backslash stands before an equals sign and another
// backslash of a name or text, and "\n" and "\r" are the line ends in it.
//
// Several games may run on one file. Each writes only what it has changed, over what the others have written. Files are
// written beside the frames, so no picture waits for the disk.
#pragma once

#include <string>

namespace Nuvak {

class PlayerPrefs {
public:
    /// Reads the file and writes to it from now on. Before that, and when the file can't be read, values are kept for
    /// this run only.
    static void Open(const std::string& path);

    /// Always true. A value of another kind under the same key is replaced.
    static bool SetInt(const std::string& key, int value);
    static bool SetFloat(const std::string& key, float value);
    static bool SetString(const std::string& key, const std::string& value);

    /// The default when there is no value, or one of another kind.
    static int GetInt(const std::string& key, int defaultValue = 0);
    static float GetFloat(const std::string& key, float defaultValue = 0);
    static std::string GetString(const std::string& key, const std::string& defaultValue = {});

    /// Makes one text of two, where this game has changed `before` to `ours`, and another one to `theirs`. Without it,
    /// ours replaces theirs. It is called on another thread.
    using Merge = std::string (*)(const std::string& before, const std::string& ours, const std::string& theirs);
    static void SetMerge(const std::string& key, Merge merge);

    /// Writes what has changed, and waits for the disk. A failure is reported, and the file stays as it was.
    static void Flush();
    /// The next frame begins to write what has changed.
    static void FlushSoon();
    /// For every frame: begins to write a change once it is half a second old, so that a crash costs no record.
    static void FlushWhenDue();
    /// False from a failure until a later attempt succeeds.
    static bool AreKept();
};

} // namespace Nuvak
