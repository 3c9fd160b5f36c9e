// Small named values that survive restarts: settings, records, what the player has reached. They live in one text file,
// a line each, such as `int Screenmanager Resolution Width=1024`. A backslash stands before an equals sign and another
// backslash of a name or text, and "\n" and "\r" are the line ends in it.
#pragma once

#include <string>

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

    /// Writes what has changed. A failure is reported, and the file stays as it was.
    static void Flush();
    /// For every frame: writes a change once it is half a second old, so that a crash costs no record.
    static void FlushWhenDue();
};
