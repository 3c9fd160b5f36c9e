#include "Game/Online/LevelServer.h"

#include "Game/Levels/LevelStore.h"
#include "Game/Online/StringHelper.h"
#include "Runtime/Utilities/Text.h"
#include "Runtime/Utilities/WebAddress.h"
#include "Runtime/Web/WWWPostForm.h"

#include <algorithm>
#include <set>

namespace LevelServer {
namespace {

constexpr char kAddressPreference[] = "Server", kKeyPreference[] = "ServerKey";
constexpr char kFirstKey[] = "ridgeline-rider";

constexpr WWWLimits kShortAnswer = {.size = 4 << 10, .seconds = 10};
constexpr WWWLimits kList = {.size = 1 << 20, .seconds = 15};
constexpr WWWLimits kLevel = {.size = LevelStore::kLargestFile, .seconds = 20};
constexpr WWWLimits kUpload = {.size = kShortAnswer.size, .seconds = 30};
constexpr WWWLimits kPicture = {.size = 2 << 20, .seconds = 30};
constexpr WWWLimits kTrack = {.size = 32 << 20, .seconds = 120};
/// The music waits for two of these before it does without the server.
constexpr WWWLimits kIndex = {.size = 64 << 10, .seconds = 5};

constexpr char kFieldSeparator = ';';
constexpr size_t kLongestAuthor = 100;

std::string GetKey() { return PlayerPrefs::GetString(kKeyPreference, kFirstKey); }

std::string_view Trim(std::string_view text) {
    constexpr std::string_view kWhiteSpace = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(kWhiteSpace), text.size()));
    return text.substr(0, text.find_last_not_of(kWhiteSpace) + 1);
}

/// Empty while no server is set.
std::string GetAddress(std::string_view path) {
    std::string server(Trim(PlayerPrefs::GetString(kAddressPreference)));
    if (!IsWebAddress(server)) return {};
    if (server.ends_with('/')) server.pop_back();
    return server.append(path);
}

std::string Sign(const std::string& text) { return StringHelper::HashToHex(text + GetKey()); }

/// About one level; `signedText` is what the server checks the hash against.
WWW Ask(const std::string& path, const std::string& name, const std::string& values, const std::string& signedText) {
    return WWW(GetAddress(path + "?level=" + EscapeForAddress(name) + values + "&hash=" + Sign(signedText)),
               kShortAnswer);
}

std::optional<std::string_view> ReadUnlessMarked(const WWW& request, std::initializer_list<std::string_view> marks) {
    if (!request.GetError().empty()) return std::nullopt;
    const std::string_view text = request.GetText();
    if (std::ranges::any_of(marks, [&](std::string_view mark) { return text.find(mark) != text.npos; }))
        return std::nullopt;
    return text;
}

std::optional<float> ReadNumber(const WWW& request, float lowest, float highest) {
    const std::optional<float> number = Convert::TryToFloat(request.GetText());
    return number && *number >= lowest && *number <= highest ? number : std::nullopt;
}

/// One field of a line, without white space around it. Empty when the line has fewer.
std::string GetField(std::string_view line, int index) {
    for (; index > 0; --index) {
        const size_t end = line.find(kFieldSeparator);
        if (end == line.npos) return {};
        line.remove_prefix(end + 1);
    }
    return std::string(Trim(line.substr(0, line.find(kFieldSeparator))));
}

} // namespace

void AddMissingPreferences() {
    PlayerPrefs::SetString(kAddressPreference, PlayerPrefs::GetString(kAddressPreference));
    PlayerPrefs::SetString(kKeyPreference, GetKey());
}

bool IsSet() { return !GetAddress("").empty(); }

std::optional<std::string_view> ReadText(const WWW& request) { return ReadUnlessMarked(request, {"<!", "<html"}); }
std::optional<std::string_view> ReadFile(const WWW& request) { return ReadUnlessMarked(request, {"<html>", "<HTML>"}); }

void LogFailure(const std::string& what, const WWW& request) {
    const std::string error = request.GetError();
    Debug::Log(what + " couldn't be downloaded: " + (error.empty() ? "The server sent a web page" : error));
}

WWW RequestList() { return WWW(GetAddress("/levels"), kList); }

std::vector<ListedLevel> ParseList(std::string_view text) {
    std::vector<ListedLevel> levels;
    std::set<std::string> names;
    for (const std::string& line : SplitString(text, '\n')) {
        std::string name = GetField(line, 0);
        if (!name.ends_with(LevelStore::kExtension)) continue;
        name.resize(name.size() - LevelStore::kExtension.size());
        if (IsLevelFileName(name) && name == ToLevelFileName(name) && names.insert(name).second)
            levels.push_back({std::move(name), GetField(line, 1).substr(0, kLongestAuthor)});
    }
    return levels;
}

WWW RequestLevel(const std::string& name) {
    return WWW(GetAddress("/levels/" + EscapeForAddress(name).append(LevelStore::kExtension)), kLevel);
}

WWW Upload(const std::string& name, std::string_view bytes) {
    const std::string fileName = name + std::string(LevelStore::kExtension);
    WWWPostForm form;
    form.AddTextField("hash", Sign(fileName));
    form.AddTextField("name", fileName);
    form.AddBinaryField("file", bytes);
    return WWW(GetAddress("/upload"), form, kUpload);
}

UploadResult ReadUpload(const WWW& request) {
    const std::string_view answer = Trim(request.GetText());
    if (answer == "ok") return UploadResult::Done;
    if (answer == "name taken") return UploadResult::NameTaken;
    if (answer == "bad request") return UploadResult::BadRequest;
    return answer == "file too big" ? UploadResult::FileTooBig : UploadResult::Failed;
}

WWW SubmitTime(const std::string& name, float seconds) {
    const std::string time = Convert::ToText(seconds);
    return Ask("/time", name, "&time=" + EscapeForAddress(time), time);
}

std::optional<float> ReadRecord(const WWW& request) { return ReadNumber(request, 0, LevelStore::kNoRecord); }

WWW RequestRating(const std::string& name) { return Ask("/rating", name, "", name); }
WWW SubmitRating(const std::string& name, int stars) {
    return Ask("/rate", name, "&stars=" + Convert::ToText(stars), name);
}
std::optional<float> ReadRating(const WWW& request) { return ReadNumber(request, 0, kMostStars); }

WWW RequestMusicPlace() { return WWW(GetAddress("/music"), kIndex); }
WWW RequestPicturePlace() { return WWW(GetAddress("/pictures"), kIndex); }

std::optional<std::string> ReadPlace(const WWW& request) {
    const std::string place(Trim(ReadText(request).value_or("")));
    return IsWebAddress(place) ? std::optional(place) : std::nullopt;
}

WWW RequestTrackIndex() { return WWW(GetAddress("/music/" + std::string(kTrackIndex)), kIndex); }

std::vector<Track> ParseTrackIndex(std::string_view text) {
    std::vector<Track> tracks;
    for (const std::string& line : SplitString(text, '\n')) {
        std::string name = GetField(line, 0);
        std::erase(name, ' ');
        const float seconds = Convert::TryToFloat(GetField(line, 2)).value_or(0);
        if (IsLevelFileName(name) && seconds >= 1) tracks.push_back({name + ".mp3", seconds});
    }
    return tracks;
}

WWW RequestTrack(const std::string& place, const Track& track) {
    return WWW(place + EscapeForAddress(track.fileName), kTrack);
}

WWW RequestPictureList(const std::string& place) { return WWW(place + std::string(kPictureList), kIndex); }

std::vector<Picture> ParsePictureList(std::string_view text) {
    std::vector<Picture> pictures;
    for (const std::string& line : SplitString(text, '\n')) {
        const std::string name = GetField(line, 0), link = GetField(line, 1);
        if (IsLevelFileName(name) && name.ends_with(kPictureExtension))
            pictures.push_back({name, IsWebAddress(link) ? link : ""});
    }
    return pictures;
}

WWW RequestPicture(const Picture& picture) {
    return WWW(GetAddress("/pictures/" + EscapeForAddress(picture.fileName)), kPicture);
}

} // namespace LevelServer
