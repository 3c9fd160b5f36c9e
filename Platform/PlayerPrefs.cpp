#include "Platform/PlayerPrefs.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <iterator>
#include <map>
#include <optional>
#include <string_view>
#include <variant>

namespace {

/// A slider changes its value in every frame, and every write waits for the disk.
constexpr double kFlushDelay = 0.5;

using Value = std::variant<int, float, std::string>;

struct Preferences {
    std::map<std::string, Value> values;
    std::string path; // empty: nowhere
    bool hasChanged = false;
    std::optional<double> flushTime; // none while nothing has changed since the last attempt
};

Preferences& GetPreferences() {
    static Preferences preferences;
    return preferences;
}

bool Set(const std::string& key, Value value) {
    Preferences& preferences = GetPreferences();
    const auto [entry, isNew] = preferences.values.try_emplace(key, value);
    if (!isNew && entry->second == value) return true;
    entry->second = std::move(value);
    preferences.hasChanged = true;
    if (!preferences.flushTime) preferences.flushTime = MonotonicSeconds() + kFlushDelay;
    return true;
}

template <class T> T Get(const std::string& key, const T& defaultValue) {
    const auto& values = GetPreferences().values;
    const auto entry = values.find(key);
    const T* value = entry != values.end() ? std::get_if<T>(&entry->second) : nullptr;
    return value ? *value : defaultValue;
}

void AppendEscaped(std::string& line, std::string_view text) {
    for (const char c : text) {
        if (c == '=' || c == '\\' || c == '\n' || c == '\r') line += '\\';
        line += c == '\n' ? 'n' : c == '\r' ? 'r' : c;
    }
}

/// Takes a text from the start of the line, and the '=' that ends it.
std::string TakeEscaped(std::string_view& line) {
    std::string text;
    size_t i = 0;
    for (; i < line.size() && line[i] != '='; ++i) {
        const bool isEscaped = line[i] == '\\' && i + 1 < line.size();
        if (isEscaped) ++i;
        text += isEscaped && line[i] == 'n' ? '\n' : isEscaped && line[i] == 'r' ? '\r' : line[i];
    }
    line.remove_prefix(std::min(i + 1, line.size()));
    return text;
}

template <class Number> std::optional<Value> ParseNumber(std::string_view text) {
    Number number = {};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

std::optional<Value> ParseValue(std::string_view kind, std::string_view text) {
    if (kind == "int") return ParseNumber<int>(text);
    if (kind == "float") return ParseNumber<float>(text);
    if (kind == "string") return TakeEscaped(text);
    return std::nullopt;
}

void AppendValue(std::string& line, const Value& value) {
    if (const auto* text = std::get_if<std::string>(&value)) return AppendEscaped(line, *text);
    char digits[32];
    const auto end = value.index() == 0 ? std::to_chars(digits, std::end(digits), std::get<int>(value))
                                        : std::to_chars(digits, std::end(digits), std::get<float>(value));
    line.append(digits, end.ptr);
}

std::string Format(const std::map<std::string, Value>& values) {
    constexpr const char* kinds[] = {"int ", "float ", "string "};
    std::string text;
    for (const auto& [key, value] : values) {
        text += kinds[value.index()];
        AppendEscaped(text, key);
        text += '=';
        AppendValue(text, value);
        text += '\n';
    }
    return text;
}

} // namespace

void PlayerPrefs::Open(const std::string& path) {
    Preferences& preferences = GetPreferences();
    preferences = {};
    std::string text;
    if (IsRegularFile(path) && !ReadWholeFileToString(text, path)) {
        ReportMessage("Can't read the preferences in " + path + ", so none are kept");
        return;
    }
    preferences.path = path;
    // When the display goes, its library ends the program on the spot.
    [[maybe_unused]] static const int registered = std::atexit([] {
        if (GetPreferences().flushTime) Flush();
    });

    std::string_view rest = text;
    for (int number = 1; !rest.empty(); ++number) {
        std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty()) continue;
        const std::string_view kind = line.substr(0, line.find(' '));
        line.remove_prefix(std::min(kind.size() + 1, line.size()));
        const std::string key = TakeEscaped(line);
        if (std::optional<Value> value = ParseValue(kind, line))
            preferences.values[key] = std::move(*value);
        else
            ReportWarning(path + ":" + std::to_string(number) + ": no preference, passed over");
    }
}

bool PlayerPrefs::SetInt(const std::string& key, int value) { return Set(key, value); }
bool PlayerPrefs::SetFloat(const std::string& key, float value) { return Set(key, value); }
bool PlayerPrefs::SetString(const std::string& key, const std::string& value) { return Set(key, value); }

int PlayerPrefs::GetInt(const std::string& key, int defaultValue) { return Get(key, defaultValue); }
float PlayerPrefs::GetFloat(const std::string& key, float defaultValue) { return Get(key, defaultValue); }
std::string PlayerPrefs::GetString(const std::string& key, const std::string& defaultValue) {
    return Get(key, defaultValue);
}

void PlayerPrefs::Flush() {
    Preferences& preferences = GetPreferences();
    preferences.flushTime.reset();
    if (!preferences.hasChanged || preferences.path.empty()) return;
    const std::string text = Format(preferences.values);
    if (WriteBufferToNewFile(text.data(), text.size(), preferences.path))
        preferences.hasChanged = false;
    else
        ReportMessage("Can't save the preferences in " + preferences.path + ". Is the disk full?");
}

void PlayerPrefs::FlushWhenDue() {
    const std::optional<double> time = GetPreferences().flushTime;
    if (time && MonotonicSeconds() >= *time) Flush();
}
