// The one place that knows the server: its address and key, which are the preferences "Server" and "ServerKey", what it
// is asked and what it answers. While no address is set every request fails at once, and nothing is opened.
//
//     GET  /levels                                       a line each: "Big_Jump.lvl ;Author"
//     GET  /levels/Big_Jump.lvl                          the file
//     POST /upload, with hash, name and file             "ok", "name taken", "bad request" or "file too big"
//     GET  /time?level=Big_Jump&time=14.36&hash=...      the best time of all
//     GET  /rating?level=Big_Jump&hash=...               the rating
//     GET  /rate?level=Big_Jump&stars=4&hash=...         the new rating
//     GET  /music                                        the beginning of the addresses of tracks, as of "SlowRide.mp3"
//     GET  /music/index.txt                              a line each: "Slow Ride;Artist;seconds"
//     GET  /pictures                                     the beginning of the address of "list.txt": "Race.png;link"
//     GET  /pictures/Race.png                            the picture
//
// A hash is the MD5 of the file's name, the time or the level's name, with the key behind it.
//
// A level is named as its file is, without the extension: "Big_Jump". Whatever the server says is checked here:
// lines without their form are passed over, and a number that can't be is no answer.
#pragma once

#include "Runtime/Web/WWW.h"

#include <optional>
#include <vector>

using namespace Nuvak;

namespace LevelServer {

/// Enters the two preferences with their first values, where the player finds them, unless they are there.
void AddMissingPreferences();
bool IsSet();

// The answer to a request that is done. Nothing when it has failed, or has brought a web page, as some networks send
// for every address.
std::optional<std::string_view> ReadText(const WWW& request);
std::optional<std::string_view> ReadFile(const WWW& request);
/// Why there was nothing.
void LogFailure(const std::string& what, const WWW& request);

// Levels

struct ListedLevel {
    std::string name;
    std::string author;
};
WWW RequestList();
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

// Music and the billboard's pictures. The server says where the tracks and the list of pictures lie now, which may be
// another server.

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
std::vector<Track> ParseTrackIndex(std::string_view text);
WWW RequestTrack(const std::string& place, const Track& track);

struct Picture {
    std::string fileName;
    std::string link; ///< a web address, or empty
};
constexpr std::string_view kPictureList = "list.txt", kPictureExtension = ".png";
WWW RequestPictureList(const std::string& place);
std::vector<Picture> ParsePictureList(std::string_view text);
WWW RequestPicture(const Picture& picture);

} // namespace LevelServer
