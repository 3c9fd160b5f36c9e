#include "Game/Levels/LevelStore.h"

#include "Game/GameState.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Game/Support/FileModifier.h"
#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Web/Digests.h"

#include <algorithm>
#include <cstring>

namespace {

// What the editor can make, with room to spare.
constexpr int kFewestPoints = 5, kMostPoints = 128;
constexpr float kShortestStep = 10, kLongestStep = 100, kStepTolerance = 0.5f;
constexpr float kWidestX = 3000, kHighestY = 3000, kDeepestZ = 500, kLargestAngle = 720;

constexpr size_t kLongestName = 200; ///< with its endings it must be one that file systems take

// Sixty crates that are put into one place, or ten stacks of them, are fun. Each pair that has to come apart takes its
// time, and so does each body that isn't left in peace.
constexpr int kMostPairsAndBodies = 2000;
constexpr float kInsideShare = 0.6f; ///< of a thing's scale: nearer to each other than that, they are in one place
constexpr float kLinkLength = 50;

class ByteWriter {
public:
    std::string bytes;

    template <class T> void Field(const T& value) { bytes.append(reinterpret_cast<const char*>(&value), sizeof value); }
    void Field(const std::string& text) {
        size_t length = text.size();
        for (; length >= 0x80; length >>= 7) bytes += static_cast<char>(length | 0x80);
        bytes += static_cast<char>(length) + text;
    }
    template <class Array> void Count(const Array& array) { Field(static_cast<int>(array.size())); }
};

/// Throws std::out_of_range when the bytes end too early.
class ByteReader {
public:
    explicit ByteReader(std::string_view bytes) : m_Rest(bytes) {}

    template <class T> void Field(T& value) { std::memcpy(&value, Take(sizeof value).data(), sizeof value); }
    void Field(bool& value) { value = Take(1)[0] != 0; }
    void Field(std::string& text) {
        size_t length = 0;
        for (int shift = 0;; shift += 7) {
            const auto byte = static_cast<uint8_t>(Take(1)[0]);
            Require(shift < 32);
            length |= size_t{byte & 0x7fu} << shift;
            if (byte < 0x80) break;
        }
        text = Take(length);
    }
    template <class Array> void Count(Array& array) {
        uint32_t count = 0;
        Field(count);
        Require(count <= m_Rest.size());
        array.resize(count);
    }

private:
    static void Require(bool isThere) {
        if (!isThere) throw std::out_of_range("It is cut off or damaged.");
    }
    std::string_view Take(size_t count) {
        Require(count <= m_Rest.size());
        const std::string_view taken = m_Rest.substr(0, count);
        m_Rest.remove_prefix(count);
        return taken;
    }

    std::string_view m_Rest;
};

template <class Stream, class Level> void TransferLevel(Stream& stream, Level& level) {
    stream.Field(level.LevelName);
    stream.Field(level.HeaderInt);
    stream.Count(level.Points);
    for (auto& point : level.Points) stream.Field(point);
    stream.Count(level.Records);
    for (auto& record : level.Records) {
        stream.Field(record.Name);
        stream.Field(record.Value);
        stream.Field(record.Position);
        stream.Field(record.Euler);
        stream.Field(record.Flag);
        stream.Field(record.Scale);
    }
    stream.Field(level.RecordValue);
    stream.Count(level.Data);
    for (auto& byte : level.Data) stream.Field(byte);
    stream.Field(level.Trailer);
}

/// False for what isn't a number, too.
bool IsWithin(const Vector3& value, const Vector3& bounds) {
    return std::abs(value.x) <= bounds.x && std::abs(value.y) <= bounds.y && std::abs(value.z) <= bounds.z;
}
bool IsInLevel(const Vector3& point) { return IsWithin(point, {kWidestX, kHighestY, kDeepestZ}); }

std::string FindOutlineFault(const ScriptArray<Vector3>& points) {
    if (points.GetLength() < kFewestPoints) return "Its ground has too few points.";
    if (points.GetLength() > kMostPoints) return "Its ground has too many points.";
    if (!std::ranges::all_of(points, IsInLevel)) return "A point of its ground lies outside the world.";
    const float step = points[1].x - points[0].x;
    if (step < kShortestStep || step > kLongestStep) return "The points of its ground are too near or too far apart.";
    for (int i = 1; i < points.GetLength(); ++i)
        if (std::abs(points[i].x - points[i - 1].x - step) > kStepTolerance) return "Its ground goes in uneven steps.";
    return {};
}

bool IsPlacedSoundly(const LevelObjectRecord& record) {
    const std::optional<ThingName> name = ThingName::Parse(record.Name);
    if (name && name->farEnd && !IsInLevel(name->farEnd->position)) return false;
    return IsInLevel(record.Position) && IsWithin(record.Euler, Vector3::kOne * kLargestAngle) &&
           record.Scale >= kSmallThingScale && record.Scale <= kLargeThingScale;
}

/// A body of a thing, as far as it matters how many of them are in one place.
struct Piece {
    const LevelObjectRecord* thing;
    Vector3 place;
    bool isInsideAnother = false;
};

/// A bridge has its links, and a stack its crates.
void AddPieces(const LevelObjectRecord& record, std::vector<Piece>& pieces) {
    const std::optional<ThingName> name = ThingName::Parse(record.Name);
    if (!name) return;
    const Vector3 way = name->farEnd ? name->farEnd->position - record.Position : Vector3::kZero;
    const Quaternion rotation = EulerDegreesToQuaternion(record.Euler);
    for (int i = 0; static_cast<float>(i) * kLinkLength <= way.Length(); ++i)
        for (const Vector2 body : kThingKinds[size_t(name->kind)].bodies)
            pieces.push_back({&record, record.Position + NormalizeSafe(way) * (kLinkLength * static_cast<float>(i)) +
                                           rotation * ToVector3(body) * record.Scale});
}

bool AreInsideEachOther(const Piece& a, const Piece& b) {
    return a.thing != b.thing && Distance(a.place, b.place) < kInsideShare * std::min(a.thing->Scale, b.thing->Scale);
}

/// Others lead out of a folder, or separate the entries of the preferences' lists.
bool IsNameLetter(char letter) {
    constexpr std::string_view kSeparators = "/\\;|";
    const auto code = static_cast<uint8_t>(letter);
    return code >= ' ' && code != 0x7f && kSeparators.find(letter) == kSeparators.npos;
}

/// Leaves room for the number of a copy.
std::string CutLongName(std::string name) {
    constexpr size_t kRoom = 10;
    if (name.size() <= kLongestName) return name;
    size_t length = kLongestName - kRoom;
    while (length > 0 && (name[length] & 0xC0) == 0x80) --length; // not within a letter
    return name.substr(0, length);
}

} // namespace

std::string ToLevelFileName(std::string shownName) {
    std::ranges::replace_if(
        shownName, [](char letter) { return letter == ' ' || !IsNameLetter(letter); }, '_');
    return shownName;
}

std::string ToShownLevelName(std::string fileName) {
    std::ranges::replace(fileName, '_', ' ');
    return fileName;
}

bool IsLevelFileName(std::string_view name) {
    return !name.empty() && name.size() <= kLongestName && !name.starts_with('.') &&
           std::ranges::all_of(name, IsNameLetter);
}

std::string LevelStore::GetFolder(int kind) {
    return JoinPath(JoinPath(GetDocumentsPath(), "Levels"), kFolderNames.at(static_cast<size_t>(kind)));
}

std::map<std::string, std::string> LevelStore::FindFiles(int kind) {
    std::set<std::string> paths;
    ListFolder(GetFolder(kind), paths);
    std::map<std::string, std::string> files;
    std::vector<std::pair<std::string, std::string>> others;
    for (const std::string& path : paths) {
        const std::string fileName = StripExtension(GetFileNamePart(path));
        const std::string name = CutLongName(ToLevelFileName(fileName));
        if (!path.ends_with(kExtension) || !IsLevelFileName(name) || !IsRegularFile(path)) continue;
        if (name == fileName)
            files.emplace(name, path);
        else
            others.emplace_back(name, path);
    }
    for (const auto& [name, path] : others) { // the game would have called them otherwise: they take what is left
        std::string freeName = name;
        for (int copy = 2; !files.emplace(freeName, path).second; ++copy)
            freeName = name + "_(" + std::to_string(copy) + ')';
    }
    return files;
}

std::string LevelStore::GetFilePath(int kind) const {
    if (!IsLevelFileName(LevelName)) return {};
    std::string path = JoinPath(GetFolder(kind), LevelName + std::string(kExtension));
    if (IsRegularFile(path)) return path;
    const std::map<std::string, std::string> files = FindFiles(kind);
    const auto renamed = files.find(LevelName);
    return renamed == files.end() ? path : renamed->second;
}

bool LevelStore::Exists(int kind) const { return IsLevelFileName(LevelName) && IsRegularFile(GetFilePath(kind)); }

LevelReading LevelStore::Read(int kind) {
    if (!IsLevelFileName(LevelName)) return Refuse(LevelReading::Unreadable, "No level may have that name.");
    const std::string path = GetFilePath(kind);
    if (kind == kOnline && !IsRegularFile(path)) return LevelReading::Unreadable; // no news: it may be on its server
    if (GetFileSize(path) > std::int64_t{kLargestFile}) return Refuse(LevelReading::Unreadable, "It is too large.");
    std::string bytes;
    if (!ReadWholeFileToString(bytes, path)) return Refuse(LevelReading::Unreadable, path + " can't be opened.");
    return Parse(bytes, false);
}

LevelReading LevelStore::ReadFromData(std::string_view bytes) { return Parse(bytes, true); }

LevelReading LevelStore::Parse(std::string_view bytes, bool mustBearName) {
    if (bytes.size() > kLargestFile) return Refuse(LevelReading::Unreadable, "It is too large.");
    LevelStore level;
    try {
        ByteReader reader(bytes);
        TransferLevel(reader, level);
    } catch (const std::out_of_range& error) {
        return Refuse(LevelReading::Unreadable, error.what());
    }
    if (mustBearName && level.LevelName != LevelName)
        return Refuse(LevelReading::Unreadable, "It was saved under another name.");
    level.LevelName = LevelName;
    if (const std::string fault = level.FindDamage(); !fault.empty()) return Refuse(LevelReading::Unreadable, fault);
    for (const LevelObjectRecord& record : level.Records)
        if (!ThingName::Parse(record.Name))
            return Refuse(LevelReading::UnknownThings, "It has a thing that this game doesn't know.");
    *this = std::move(level);
    if (!IsCrowded()) return LevelReading::Done;
    Debug::LogWarning("The level '" + LevelName + "' can't be ridden. " + FindFault());
    return LevelReading::Crowded;
}

LevelReading LevelStore::Refuse(LevelReading result, const std::string& reason) const {
    Debug::LogWarning("The level '" + LevelName + "' can't be read. " + reason);
    return result;
}

std::string LevelStore::FindFault() const {
    const std::string damage = FindDamage();
    return damage.empty() && IsCrowded() ? std::string(kCrowded) + '.' : damage;
}

std::string LevelStore::FindDamage() const {
    if (!IsLevelFileName(LevelName)) return "No level may have that name.";
    if (HeaderInt < 0 || HeaderInt >= GameState::kLandscapeCount) return "Its landscape is unknown.";
    const Content content = CountContent();
    if (content.WeightSumOff + content.WeightSumOn > GameState::kMostWeight) return "It has too many things.";
    if (!std::ranges::all_of(Records, IsPlacedSoundly)) return "A thing lies outside the world, or has no proper size.";
    return FindOutlineFault(Points);
}

std::string LevelStore::ToBytes() const {
    ByteWriter writer;
    TransferLevel(writer, *this);
    return std::move(writer.bytes);
}

bool LevelStore::Write(int kind) const {
    std::string fault = FindFault();
    const std::string path = GetFilePath(kind), bytes = ToBytes();
    if (fault.empty() &&
        !(MakeDirectoryTree(GetFolder(kind)) && WriteBufferToNewFile(bytes.data(), bytes.size(), path)))
        fault = path + " can't be written.";
    if (!fault.empty()) {
        Debug::LogWarning("The level '" + LevelName + "' wasn't saved. " + fault);
        return false;
    }
    if (kind == kOnline) FileModifier::MarkNoBackup(path);
    return true;
}

void LevelStore::MakeRecord(GameObject& thing, bool isLoose) {
    const Transform& transform = Script::GetTransform(thing);
    Records.Push({.Name = std::string(thing.GetName()),
                  .Value = HeaderInt,
                  .Position = transform.GetPosition(),
                  .Euler = transform.GetEulerAngles(),
                  .Flag = isLoose,
                  .Scale = transform.GetLocalScale().x});
}

bool LevelStore::HasTrackOf(const LevelStore& other) const {
    return HeaderInt == other.HeaderInt && Points == other.Points && Records == other.Records;
}

bool LevelStore::IsRiddenLike(const LevelStore& other) const {
    const auto inLandscapeOfOther = [&](LevelObjectRecord thing, const LevelObjectRecord& otherThing) {
        thing.Value = otherThing.Value;
        return thing == otherThing;
    };
    return Points == other.Points && std::ranges::equal(Records, other.Records, inLandscapeOfOther);
}

std::string LevelStore::GetTrackDigest() const {
    LevelStore track;
    track.HeaderInt = HeaderInt;
    track.Points = Points;
    track.Records = Records;
    return MD5HexString(track.ToBytes());
}

LevelStore::Content LevelStore::CountContent() const {
    Content content;
    for (const LevelObjectRecord& record : Records) {
        const std::optional<ThingName> name = ThingName::Parse(record.Name);
        content.count += name && name->farEnd ? 2 : 1;
        if (name)
            (record.IsLoose() ? content.WeightSumOn : content.WeightSumOff) += kThingKinds[size_t(name->kind)].weight;
    }
    return content;
}

bool LevelStore::IsCrowded() const {
    std::vector<Piece> pieces;
    for (const LevelObjectRecord& record : Records) AddPieces(record, pieces);
    std::ranges::sort(pieces, {}, [](const Piece& piece) { return piece.place.x; });
    int count = 0;
    for (auto piece = pieces.begin(); piece != pieces.end(); ++piece)
        for (auto other = piece + 1; other != pieces.end() && other->place.x < piece->place.x + kLargeThingScale;
             ++other) {
            if (!AreInsideEachOther(*piece, *other)) continue;
            ++count;
            for (Piece* body : {&*piece, &*other}) count += !std::exchange(body->isInsideAnother, true);
            if (count > kMostPairsAndBodies) return true;
        }
    return false;
}
