#include "Platform/PlayerPrefs.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <future>
#include <iterator>
#include <map>
#include <optional>
#include <string_view>
#include <variant>

namespace Nuvak {

namespace {

/// A slider changes its value in every frame.
constexpr double kFlushDelay = 0.5;

using Value = std::variant<int, float, std::string>;
using Values = std::map<std::string, Value>;
using Merges = std::map<std::string, PlayerPrefs::Merge>;

struct Preferences {
    Values values;
    Values kept; // what this game last read or wrote: it has changed whatever differs
    Merges merges;
    std::string path; // empty: nowhere
    bool areKept = true;
    std::optional<double> flushTime; // none while nothing has changed since the last attempt
    std::future<bool> writing;       // of `written`
    Values written;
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

std::string Format(const Values& values) {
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

/// `path` is for the report of damaged lines.
Values Parse(std::string_view text, const std::string& path) {
    Values values;
    for (int number = 1; !text.empty(); ++number) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty()) continue;
        const std::string_view kind = line.substr(0, line.find(' '));
        line.remove_prefix(std::min(kind.size() + 1, line.size()));
        const std::string key = TakeEscaped(line);
        if (std::optional<Value> value = ParseValue(kind, line))
            values[key] = std::move(*value);
        else
            ReportWarning(path + ":" + std::to_string(number) + ": no preference, passed over");
    }
    return values;
}

/// What stands in the file after this game has changed `before` to `ours`, and another one to `theirs`.
Value MergeValues(const Value* before, const Value& ours, const Value* theirs, PlayerPrefs::Merge merge) {
    const auto getText = [](const Value* value) { return value ? std::get_if<std::string>(value) : nullptr; };
    const std::string *ourText = getText(&ours), *theirText = getText(theirs), *textBefore = getText(before);
    if (!merge || !ourText || !theirText) return ours;
    return merge(textBefore ? *textBefore : "", *ourText, *theirText);
}

/// Lays the differences between `before` and `ours` over the file.
bool WriteChanges(const std::string& path, const Values& before, const Values& ours, const Merges& merges) {
    // The lock is on the folder, since each write puts another file in the place of the old one. Whoever holds it for
    // long has stopped, and keeps no game from ending.
    constexpr double kPatience = 2;
    File folder;
    if (folder.Open(GetParentPath(path), FileMode::Read, true)) folder.Lock(FileLock::Exclusive, kPatience);

    const auto find = [](const auto& values, const std::string& key) {
        const auto entry = values.find(key);
        return entry == values.end() ? nullptr : &entry->second;
    };
    Values values = before; // in case somebody has removed the file
    if (std::string text; IsRegularFile(path)) {
        if (!ReadWholeFileToString(text, path)) return false;
        values = Parse(text, path);
    }
    for (const auto& [key, value] : ours) {
        const Value* old = find(before, key);
        if (old && *old == value) continue;
        const PlayerPrefs::Merge* merge = find(merges, key);
        values[key] = MergeValues(old, value, find(values, key), merge ? *merge : nullptr);
    }
    const std::string text = Format(values);
    return WriteBufferToNewFile(text.data(), text.size(), path);
}

void BeginWriting() {
    Preferences& preferences = GetPreferences();
    preferences.flushTime.reset();
    if (preferences.path.empty() || preferences.values == preferences.kept) return;
    preferences.written = preferences.values;
    preferences.writing = std::async(std::launch::async, WriteChanges, preferences.path, preferences.kept,
                                     preferences.written, preferences.merges);
}

void FinishWriting() {
    Preferences& preferences = GetPreferences();
    if (!preferences.writing.valid()) return;
    preferences.areKept = preferences.writing.get();
    if (preferences.areKept)
        preferences.kept = std::move(preferences.written);
    else
        ReportMessage("Can't save the preferences in " + preferences.path + ". Is the disk full?");
}

} // namespace

void PlayerPrefs::Open(const std::string& path) {
    Preferences& preferences = GetPreferences();
    preferences = {};
    std::string text;
    if (IsRegularFile(path) && !ReadWholeFileToString(text, path)) {
        ReportMessage("Can't read the preferences in " + path + ", so none are kept");
        preferences.areKept = false;
        return;
    }
    preferences.path = path;
    preferences.values = preferences.kept = Parse(text, path);
    // When the display goes, its library ends the program on the spot.
    [[maybe_unused]] static const int registered = std::atexit([] {
        if (GetPreferences().flushTime) Flush();
    });
}

bool PlayerPrefs::SetInt(const std::string& key, int value) { return Set(key, value); }
bool PlayerPrefs::SetFloat(const std::string& key, float value) { return Set(key, value); }
bool PlayerPrefs::SetString(const std::string& key, const std::string& value) { return Set(key, value); }

int PlayerPrefs::GetInt(const std::string& key, int defaultValue) { return Get(key, defaultValue); }
float PlayerPrefs::GetFloat(const std::string& key, float defaultValue) { return Get(key, defaultValue); }
std::string PlayerPrefs::GetString(const std::string& key, const std::string& defaultValue) {
    return Get(key, defaultValue);
}

void PlayerPrefs::SetMerge(const std::string& key, Merge merge) { GetPreferences().merges[key] = merge; }

void PlayerPrefs::Flush() {
    FinishWriting();
    BeginWriting();
    FinishWriting();
}

void PlayerPrefs::FlushSoon() { GetPreferences().flushTime = MonotonicSeconds(); }

void PlayerPrefs::FlushWhenDue() {
    const Preferences& preferences = GetPreferences();
    if (preferences.writing.valid()) {
        if (preferences.writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        FinishWriting();
    }
    if (preferences.flushTime && MonotonicSeconds() >= *preferences.flushTime) BeginWriting();
}

bool PlayerPrefs::AreKept() { return GetPreferences().areKept; }

} // namespace Nuvak
