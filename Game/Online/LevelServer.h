// The one place that knows the server: its address and key, which are the preferences "Server" and "ServerKey", what it
// is asked and what it answers. While no address is set every request fails at once, and nothing is opened.
//
// A level is named as its file is, without the extension: "Big_Jump". Whatever the server says is checked here.
#pragma once

#include "Runtime/Web/WWW.h"

#include <optional>
#include <vector>

namespace LevelServer {

/// Enters the two preferences with their first values, where the player finds them, unless they are there.
void AddMissingPreferences();
bool IsSet();

// The answer to a request that is done. Nothing when it has failed, or has brought a web page, as some networks send
// for every address.
std::optional<std::string_view> ReadText(const WWW& request);
std::optional<std::string_view> ReadFile(const WWW& request);

// Levels

struct ListedLevel {
    std::string name;
    std::string author;
    bool operator==(const ListedLevel&) const = default;
};
WWW RequestList();
/// The lines of the form "Big_Jump.lvl ;Author".
std::vector<ListedLevel> ParseList(std::string_view text);
WWW RequestLevel(const std::string& name);

enum class UploadResult { Done, NameTaken, BadRequest, FileTooBig, Failed };
WWW Upload(const std::string& name, std::string_view bytes);
UploadResult ReadUpload(const WWW& request);

// Times and ratings

constexpr int kMostStars = 5;
WWW SubmitTime(const std::string& name, float seconds);
/// The best time of all.
std::optional<float> ReadRecord(const WWW& request);
WWW RequestRating(const std::string& name);
WWW SubmitRating(const std::string& name, int stars);
/// Of both requests. 0 for a level that nobody has rated.
std::optional<float> ReadRating(const WWW& request);

// Music and the billboard's pictures. The server says where they lie now; that may be another server.

WWW RequestMusicPlace();
WWW RequestPicturePlace();
/// Of both requests: the beginning of web addresses.
std::optional<std::string> ReadPlace(const WWW& request);

struct Track {
    std::string fileName;
    float seconds = 0;
    bool operator==(const Track&) const = default;
};
constexpr std::string_view kTrackIndex = "index.txt";
WWW RequestTrackIndex();
/// The lines of the form "Name;Artist;seconds".
std::vector<Track> ParseTrackIndex(std::string_view text);
WWW RequestTrack(const std::string& place, const Track& track);

struct Picture {
    std::string fileName;
    std::string link; ///< a web address, or empty
};
constexpr std::string_view kPictureList = "list.txt", kPictureExtension = ".png";
WWW RequestPictureList(const std::string& place);
/// The lines of the form "name.png;link".
std::vector<Picture> ParsePictureList(std::string_view text);
WWW RequestPicture(const Picture& picture);

} // namespace LevelServer
