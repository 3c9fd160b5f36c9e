// Rooms stand in one order, and a room includes only rooms that stand before it. Each kit is known to one room.

#include "Tests/SourceFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using namespace Nuvak;

namespace {

constexpr auto kRooms = std::to_array<std::string_view>({
    "Runtime/Utilities",
    "Runtime/Math",
    "Platform",
    "Runtime/Serialize",
    "Runtime/BaseClasses",
    "Runtime/Settings",
    "Runtime/Input",
    "Runtime/Images",
    "Runtime/GfxDevice",
    "Runtime/PhysicsKit",
    "Runtime/AudioKit",
    "Runtime/NetworkKit",
    "Runtime/Loading",
    "Runtime/Graphics",
    "Runtime/Shaders",
    "Runtime/Scripting",
    "Runtime/Web",
    "Runtime/Meshes",
    "Runtime/Text",
    "Runtime/Camera",
    "Runtime/Dynamics",
    "Runtime/Particles",
    "Runtime/Animation",
    "Runtime/GUI",
    "Runtime/Audio",
    "Runtime/Network",
    "Runtime/Terrain",
    "Runtime/Engine",
    "NuvakEngine",
    "Game", // what stands beside GameState.h
    "Game/Support",
    "Game/Levels",
    "Game/Online",
    "Game/Explosions",
    "Game/Replay",
    "Game/Bike",
    "Game/Objects",
    "Game/Ride",
    "Game/Menus",
    "Game/Editor",
    "Player",
    "Tools",
    "Game/Import",
});

/// The position of the innermost room that a path below the source folder stands in, from 1; 0 when it stands in none.
size_t RoomOf(std::string_view path) {
    const auto room = std::ranges::find_if(kRooms.rbegin(), kRooms.rend(), [&](std::string_view name) {
        return path.starts_with(name) && path.substr(name.size()).starts_with('/');
    });
    return static_cast<size_t>(kRooms.rend() - room);
}

/// A library that stays behind one room, by how the paths of its headers start.
struct Kit {
    std::vector<std::string_view> headers;
    std::string_view room;
};

const Kit kKits[] = {
    {{"Bullet", "LinearMath/", "btBullet"}, "Runtime/PhysicsKit"},
    {{"sndfile", "FAudio", "FAPO", "F3DAudio", "libopenmpt/", "mpg123"}, "Runtime/AudioKit"},
    {{"enet/"}, "Runtime/NetworkKit"},
    {{"SDL", "curl/"}, "Platform"},
    {{"lzma.h"}, "Runtime/Web"},
    {{"GL/", "EGL/"}, "Runtime/GfxDevice"},
    {{"png.h", "jpeglib.h"}, "Runtime/Images"},
    {{"yaml-cpp/", "librsvg/", "fontconfig/", "ft2build.h"}, "Tools"},
};

/// What each source file of the rooms includes, by their paths below the source folder.
struct Includes {
    std::vector<std::string> own;     ///< in quotes
    std::vector<std::string> foreign; ///< in angle brackets
};
using Sources = std::map<std::string, Includes>;

Includes ReadIncludes(const std::filesystem::path& file) {
    constexpr std::string_view start = "#include ";
    Includes includes;
    std::ifstream text(file);
    for (std::string line; std::getline(text, line);) {
        if (!line.starts_with(start)) continue;
        const size_t first = start.size() + 1;
        (line[start.size()] == '"' ? includes.own : includes.foreign)
            .push_back(line.substr(first, line.find_first_of("\">", first) - first));
    }
    return includes;
}

Sources ReadSources() {
    const std::filesystem::path root = GetSourceFolder();
    Sources sources;
    for (const char* top : {"Runtime", "Platform", "NuvakEngine", "Game", "Player", "Tools"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root / top))
            if (entry.path().extension() == ".h" || entry.path().extension() == ".cpp")
                sources[entry.path().lexically_relative(root)] = ReadIncludes(entry.path());
    return sources;
}

/// The files that include a header of the kit, themselves or through others.
std::set<std::string> FindUsers(const Sources& sources, const Kit& kit) {
    std::set<std::string> users;
    const auto isUser = [&](const std::string& path) { return users.contains(path); };
    const auto isOfKit = [&](const std::string& path) {
        return std::ranges::any_of(kit.headers, [&](std::string_view start) { return path.starts_with(start); });
    };
    for (bool hasGrown = true; std::exchange(hasGrown, false);)
        for (const auto& [file, includes] : sources)
            if (std::ranges::any_of(includes.foreign, isOfKit) || std::ranges::any_of(includes.own, isUser))
                hasGrown |= users.insert(file).second;
    return users;
}

} // namespace

TEST(House, RoomsIncludeOnlyRoomsBeforeThem) {
    for (const auto& [file, includes] : ReadSources()) {
        if (file == "Game/Scripts.cpp") continue; // hands the whole game over to the engine
        const size_t room = RoomOf(file);
        EXPECT_GT(room, 0) << file << " stands in no room";
        for (const std::string& included : includes.own) {
            const size_t includedRoom = RoomOf(included);
            EXPECT_GT(includedRoom, 0) << file << " includes " << included << ", which is in no room";
            EXPECT_LE(includedRoom, room) << file << " includes " << included << " from a later room";
        }
    }
}

TEST(House, KitsStayInTheirRooms) {
    const Sources sources = ReadSources();
    for (const Kit& kit : kKits)
        for (const std::string& file : FindUsers(sources, kit))
            EXPECT_TRUE(file.starts_with(kit.room))
                << file << " reaches " << kit.headers[0] << " from outside " << kit.room;
}

// The cache of imports would not see such a file change.
TEST(House, ImportersReadNoFileBehindTheToolsBack) {
    for (const auto& [file, includes] : ReadSources()) {
        if (!file.starts_with("Tools/Import/") && !file.starts_with("Game/Import/")) continue;
        if (file.starts_with("Tools/Import/Importers.") || file.starts_with("Tools/Import/ImportCache.")) continue;
        std::ifstream text(std::filesystem::path(GetSourceFolder()) / file);
        for (std::string line; std::getline(text, line);)
            EXPECT_TRUE(line.find("ReadWholeFile") == line.npos && line.find("ifstream") == line.npos)
                << file << " must use ImportedFile::ReadOtherFile";
    }
}

/// A script may have any name that its headers don't show, since nothing else stands beside it in the global namespace.
/// The linker would take the constructor of one class for that of its namesake.
static void ExpectNamespace(const std::string& file) {
    std::ifstream text(std::filesystem::path(GetSourceFolder()) / file);
    bool isInside = false;
    for (std::string line; std::getline(text, line); isInside &= !line.starts_with("} // namespace Nuvak")) {
        isInside |= line.starts_with("namespace Nuvak");
        const bool isDefinition = !line.empty() && std::isalpha(line[0]) && !line.ends_with(';');
        EXPECT_TRUE(isInside || !isDefinition || line.starts_with("IMPLEMENT_SCRIPT")) << file << ": " << line;
    }
}

TEST(House, TheEngineStandsInItsNamespace) {
    for (const auto& [file, includes] : ReadSources()) {
        if (file.starts_with("Game/") || file.ends_with("/Main.cpp")) continue;
        if (file == "NuvakEngine/Game.h" || file == "NuvakEngine/ContentName.h") continue; // the game defines those
        ExpectNamespace(file);
    }
}

TEST(House, WhatTheEnginesTestsShareStandsInItsNamespace) {
    const std::filesystem::path root = GetSourceFolder();
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "Tests")) {
        const std::string file = entry.path().lexically_relative(root);
        const bool isOfTheGame = file.starts_with("Tests/Game/") || file.starts_with("Tests/Rider/");
        if (file.ends_with(".h") && !isOfTheGame) ExpectNamespace(file);
    }
}
