// A level as a file holds it. Numbers are little-endian; a text is its length, seven bits a byte, and its UTF-8:
//
//     text    the level's name
//     int     the landscape
//     int     N, then N points of the outline: float x, y, z
//     int     M, then M things: text name, int landscape, float position[3], float degrees[3], byte loose, float scale
//     float   the record time
//     int     L, then L bytes: a JPEG picture of 200 x 150
//     text    the author
//
// In the player's folders it is the file's name that counts, so that he can rename and copy levels as he likes.
//
// Files come from strangers. Reading is the one place where they are checked: whoever gets a level may trust it.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

#include <map>

/// One placed thing.
struct LevelObjectRecord {
    std::string Name; ///< see ThingName
    int Value = 0;    ///< the landscape that it was placed in
    Vector3 Position;
    Vector3 Euler;
    bool Flag = true; ///< read it through IsLoose
    float Scale = 50;

    bool IsLoose() const { return Flag; }
    bool operator==(const LevelObjectRecord&) const = default;
};

enum class LevelReading {
    Done,
    Unreadable,    ///< missing, damaged, or nothing that the editor could have made
    UnknownThings, ///< perhaps from another version of the game
    Crowded        ///< it is all there and may be changed, but not ridden: see IsCrowded
};

class LevelStore {
public:
    /// The three folders of levels.
    enum Kind { KindA, KindB, KindC, kBuiltIn = KindA, kOnline = KindB, kOwn = KindC };
    static constexpr std::array<std::string_view, 3> kFolderNames = {"Built-in", "Online", "My own"};
    static constexpr std::string_view kExtension = ".lvl";
    static constexpr float kNoRecord = 6000;
    static constexpr size_t kLargestFile = 1 << 20;
    static constexpr int kPictureWidth = 200, kPictureHeight = 150;

    std::string LevelName; ///< as its file is called, or would be by the game: "Big_Jump"
    int HeaderInt = 0;     ///< read it through GetLandscape
    ScriptArray<Vector3> Points;
    ScriptArray<LevelObjectRecord> Records;
    float RecordValue = kNoRecord;
    std::string Data;    ///< the picture
    std::string Trailer; ///< read it through GetAuthor

    explicit LevelStore(std::string fileName = {}) : LevelName(std::move(fileName)) {}

    int GetLandscape() const { return HeaderInt; }
    const std::string& GetAuthor() const { return Trailer; }

    // A reading that isn't Done says why in the log, unless it is of an online level that isn't stored, and changes
    // nothing unless the level is Crowded.
    LevelReading Read(int kind);
    /// What a server sent must be the level that was asked for.
    LevelReading ReadFromData(std::string_view bytes);
    /// False, with the reason in the log and the old file whole, when it fails or couldn't be read again.
    [[nodiscard]] bool Write(int kind) const;
    std::string ToBytes() const;
    /// What keeps this level from being saved and ridden; empty when nothing does.
    std::string FindFault() const;

    bool Exists(int kind) const;
    /// Of the file that there is, or of the one that would be made. Empty for a name that no level may have.
    std::string GetFilePath(int kind) const;
    /// The paths of all files in a folder by the levels' names. "Big Jump.lvl" is "Big_Jump", or "Big_Jump_(2)" beside
    /// "Big_Jump.lvl".
    static std::map<std::string, std::string> FindFiles(int kind);
    static std::string GetFolder(int kind);

    /// Adds a thing as it stands in the scene.
    void MakeRecord(GameObject& thing, bool isLoose);

    struct Content {
        int count = 0;                         ///< a stretched thing counts for both its ends
        int WeightSumOff = 0, WeightSumOn = 0; ///< of the fixed and of the loose things
    };
    Content CountContent() const;
    /// So much stands inside each other that the ride would falter while it all pushes apart.
    bool IsCrowded() const;
    static constexpr std::string_view kCrowded = "Too many things stand in one place";

    /// Names, record and picture may differ.
    bool HasTrackOf(const LevelStore& other) const;
    /// The same in any landscape.
    bool IsRiddenLike(const LevelStore& other) const;
    /// Stands for the track: HasTrackOf is true of all levels with the same one.
    std::string GetTrackDigest() const;
    bool operator==(const LevelStore&) const = default;

private:
    LevelReading Parse(std::string_view bytes, bool mustBearName);
    std::string FindDamage() const;
    LevelReading Refuse(LevelReading result, const std::string& reason) const;
};

/// "Big_Jump" for "Big Jump", and back. Letters that no level's name may have become '_' too.
std::string ToLevelFileName(std::string shownName);
std::string ToShownLevelName(std::string fileName);
/// Whether the name stays inside its folder, and inside its entry of the preferences' lists.
bool IsLevelFileName(std::string_view name);
