#include "Game/Levels/LevelStore.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelFileList.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Runtime/Utilities/File.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <random>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

LevelStore MakeLevel(const std::string& name = "Big_Jump") {
    LevelStore level(name);
    level.HeaderInt = 2;
    for (int i = 0; i < 111; ++i) level.Points.Push(Vector3(i * 40 - 2200, i % 7, 0));
    level.Records = {{.Name = "Crate-0-1", .Position = {5, 6, 0}, .Euler = {0, 0, 22.5f}, .Flag = false, .Scale = 100},
                     {.Name = "Bridge-10-2#-420.5#80#0#T", .Position = {-700, 80, 0}, .Euler = {}}};
    level.Data = std::string(300, '\xff');
    level.Trailer = "Zoë";
    return level;
}

class LevelFiles : public PlayerFixture {
protected:
    LevelFiles() { StartPlayer("BuildSettings: {levels: [Levels/Empty]}\n--- # Levels/Empty\nobjects: []"); }
};

} // namespace

TEST(LevelStore, BytesAreThoseThatPlayersHave) {
    LevelStore level("A");
    level.HeaderInt = 1;
    level.Points = {{1, 0, 0}};
    level.Records = {{.Name = "B", .Value = 2, .Position = {}, .Euler = {}, .Flag = true, .Scale = 2}};
    level.RecordValue = 1;
    level.Data = "J";
    level.Trailer = std::string(200, 'x');
    using namespace std::string_literals;
    const std::string one = "\0\0\x80\x3f"s, count = "\1\0\0\0"s;
    EXPECT_EQ(level.ToBytes(), "\1A" + count + count + one + std::string(8, 0) + count + "\1B\2\0\0\0"s +
                                   std::string(24, 0) + "\1\0\0\0\x40"s + one + count + "J\xc8\1" + level.Trailer);
}

TEST(LevelStore, WhatTheEditorCouldNotHaveMadeIsRefusedWithNameAndReason) {
    const struct {
        const char* reason;
        void (*damage)(LevelStore&);
        LevelReading result = LevelReading::Unreadable;
    } cases[] = {
        {"too few points", [](LevelStore& level) { level.Points.resize(2); }},
        {"too many points", [](LevelStore& level) { level.Points.resize(5000); }},
        {"outside the world", [](LevelStore& level) { level.Points[9].y = NAN; }},
        {"outside the world", [](LevelStore& level) { level.Points[9].y = 1e30f; }},
        {"uneven steps", [](LevelStore& level) { std::swap(level.Points[8], level.Points[9]); }},
        {"landscape", [](LevelStore& level) { level.HeaderInt = -1; }},
        {"too many things", [](LevelStore& level) { level.Records.resize(5000, level.Records[0]); }},
        {"no proper size", [](LevelStore& level) { level.Records[0].Scale = 101; }},
        {"outside the world", [](LevelStore& level) { level.Records[1].Name = "Bridge-10-2#1e9#0#0#T"; }},
        {"another name", [](LevelStore& level) { level.LevelName = "../../x"; }},
        {"doesn't know",
         [](LevelStore& level) { level.Records[0].Name = "Cow-" + std::to_string(kThingKinds.size()) + "-1"; },
         LevelReading::UnknownThings},
        {"doesn't know", [](LevelStore& level) { level.Records[0].Name = "Crate--1-1"; }, LevelReading::UnknownThings},
    };
    for (const auto& [reason, damage, result] : cases) {
        LevelStore damaged = MakeLevel(), level = MakeLevel();
        damage(damaged);
        const ReportedMessages reported;
        EXPECT_EQ(level.ReadFromData(damaged.ToBytes()), result) << reason;
        EXPECT_THAT(reported.messages, ElementsAre(AllOf(HasSubstr("Big_Jump"), HasSubstr(reason))));
        EXPECT_EQ(level, MakeLevel());
    }
}

TEST(LevelStore, APileMayBeChangedButNotRiddenWhenItWouldStopTheGame) {
    const struct {
        const char* thing;
        int most;
        float step = 0; ///< to the next one, in rows of eleven
    } cases[] = {
        {"Crate-0-1", 60},     {"Stack-9-1", 10},   {"Stack-9-1", 55, 31},
        {"Stack-9-1", 80, 35}, {"Spring-13-1", 30}, {"Bridge-10-1#600#0#0#T", 15},
    };
    for (const auto& [thing, most, step] : cases) {
        LevelStore level = MakeLevel(), read = MakeLevel();
        const auto pile = [&](int count) {
            level.Records.clear();
            for (int i = 0; i < count; ++i)
                level.Records.Push({.Name = thing, .Position = Vector3(i % 11, i / 11, 0) * step, .Euler = {}});
        };
        pile(most);
        EXPECT_EQ(read.ReadFromData(level.ToBytes()), LevelReading::Done) << thing;
        pile(GameState::kMostWeight);
        const ReportedMessages reported;
        EXPECT_EQ(read.ReadFromData(level.ToBytes()), LevelReading::Crowded) << thing;
        EXPECT_EQ(read, level);
        EXPECT_THAT(read.FindFault(), HasSubstr("in one place"));
    }
}

TEST(LevelStore, CutOffAndScrambledFilesAreRefusedOrSound) {
    const std::string bytes = MakeLevel().ToBytes();
    const ReportedMessages reported;
    for (size_t size = 0; size < bytes.size(); ++size)
        ASSERT_EQ(LevelStore("Big_Jump").ReadFromData(bytes.substr(0, size)), LevelReading::Unreadable) << size;
    std::mt19937 random;
    for (int round = 0; round < 3000; ++round) {
        std::string scrambled = bytes;
        for (int i = 0; i < 3; ++i) scrambled[random() % bytes.size()] = static_cast<char>(random());
        LevelStore level("Big_Jump");
        if (level.ReadFromData(scrambled) != LevelReading::Done) continue;
        ASSERT_EQ(level.FindFault(), "");
    }
}

TEST_F(LevelFiles, AreListedByNameAndReadAsTheyWereWritten) {
    for (const char* name : {"b", "C", "A_1"}) ASSERT_TRUE(MakeLevel(name).Write(LevelStore::kOwn));
    WriteBufferToNewFile("", 0, LevelStore::GetFolder(LevelStore::kOwn) + "/notes.txt");
    GameState::ChosenLevelKind = LevelStore::kOwn;
    GameState::ChosenLevel = "C";
    LevelFileList::Refresh();
    EXPECT_THAT(GameState::OwnLevels, ElementsAre("A 1", "b", "C"));

    LevelFileList::SelectNext();
    LevelStore level(ToLevelFileName(GameState::ChosenLevel));
    EXPECT_EQ(level.Read(LevelStore::kOwn), LevelReading::Done);
    EXPECT_EQ(level, MakeLevel("A_1"));
    EXPECT_EQ(GameState::ChosenLandscape, level.HeaderInt) << "It is ridden in the landscape that it was drawn for";
}

TEST_F(LevelFiles, AreCalledAsTheirFilesHoweverThoseCameByTheirNames) {
    const std::map<std::string, std::string> files = {
        {"Big_Jump", "Big Jump"},
        {"Big Jump", "Big Jump (2)"},
        {"Big_Jump (copy)", "Big Jump (copy)"},
        {"Größe; die 2. | neu..", "Größe  die 2.   neu.."},
        {std::string(230, 'Z'), std::string(190, 'Z')},
    };
    const std::string folder = LevelStore::GetFolder(LevelStore::kOwn);
    MakeDirectoryTree(folder);
    for (const auto& [file, shownName] : files) {
        LevelStore level = MakeLevel("My_level_01");
        level.Trailer = file;
        const std::string bytes = level.ToBytes();
        ASSERT_TRUE(WriteBufferToNewFile(bytes.data(), bytes.size(), folder + '/' + file + ".lvl"));
    }
    EXPECT_THAT(LevelFileList::List(LevelStore::kOwn), ElementsAre("Big Jump", "Big Jump (2)", "Big Jump (copy)",
                                                                   "Größe  die 2.   neu..", std::string(190, 'Z')));
    for (const auto& [file, shownName] : files) {
        LevelStore level(ToLevelFileName(shownName));
        EXPECT_EQ(level.Read(LevelStore::kOwn), LevelReading::Done);
        EXPECT_EQ(std::pair(level.LevelName, level.Trailer), std::pair(ToLevelFileName(shownName), file));
        EXPECT_TRUE(level.Write(LevelStore::kOwn));
    }
    EXPECT_EQ(LevelFileList::List(LevelStore::kOwn).size(), files.size()) << "Each was written where it lay";
}

TEST_F(LevelFiles, AFailedWriteLeavesTheOldFileAndNoNameLeavesItsFolder) {
    const ReportedMessages reported;
    LevelStore level = MakeLevel();
    ASSERT_TRUE(level.Write(LevelStore::kOwn));
    level.Points.clear();
    EXPECT_FALSE(level.Write(LevelStore::kOwn));
    EXPECT_EQ(level.Read(LevelStore::kOwn), LevelReading::Done);

    for (const char* name : {"", "..", "../My own/Big_Jump", "a/b", ".hidden", "a\nb", "a|b"}) {
        EXPECT_FALSE(MakeLevel(name).Write(LevelStore::kOnline)) << name;
        EXPECT_EQ(LevelStore(name).Read(LevelStore::kOnline), LevelReading::Unreadable) << name;
    }
}
