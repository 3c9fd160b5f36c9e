// Rooms stand in one order, and a room includes only rooms that stand before it.

#include "Tests/SourceFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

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
    "Game",
    "Player",
    "Tools",
});

/// The position of the room that a path below the source folder stands in; kRooms.size() when it stands in none.
size_t RoomOf(std::string_view path) {
    const auto room = std::ranges::find_if(kRooms, [&](std::string_view name) {
        return path.starts_with(name) && path.substr(name.size()).starts_with('/');
    });
    return static_cast<size_t>(room - kRooms.begin());
}

/// The path in `#include "path"`, empty for any other line.
std::string IncludedPath(const std::string& line) {
    constexpr std::string_view start = "#include \"";
    return line.starts_with(start) ? line.substr(start.size(), line.rfind('"') - start.size()) : "";
}

} // namespace

TEST(House, RoomsIncludeOnlyRoomsBeforeThem) {
    const std::filesystem::path root = GetSourceFolder();
    for (const char* top : {"Runtime", "Platform", "NuvakEngine", "Game", "Player", "Tools"}) {
        if (!std::filesystem::exists(root / top)) continue;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root / top)) {
            if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
            const std::string file = entry.path().lexically_relative(root);
            const size_t room = RoomOf(file);
            EXPECT_LT(room, kRooms.size()) << file << " stands in no room";

            std::ifstream text(entry.path());
            for (std::string line; std::getline(text, line);) {
                const std::string included = IncludedPath(line);
                if (included.empty()) continue;
                const size_t includedRoom = RoomOf(included);
                EXPECT_LT(includedRoom, kRooms.size()) << file << " includes " << included << ", which is in no room";
                EXPECT_LE(includedRoom, room) << file << " includes " << included << " from a later room";
            }
        }
    }
}
