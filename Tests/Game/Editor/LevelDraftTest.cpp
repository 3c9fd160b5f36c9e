// Also runs under the thread sanitiser.

#include "Game/Editor/LevelDraft.h"
#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/AllocatedBytes.h"

#include <gtest/gtest.h>

static LevelStore MakeLevel(const char* name) {
    LevelStore level(name);
    for (int x = -2200; x <= 2200; x += 40) level.Points.Push(Vector3(x, 0, 0));
    return level;
}

TEST(LevelDraft, IsTheLastOfManyChangesAndTheOthersTakeNoMemory) {
    const OtherHome home;
    LevelStore level = MakeLevel("Hills");
    const auto change = [&](int times) {
        for (; times > 0; --times) {
            ++level.Points[0].y;
            LevelDraft::Keep({level});
        }
        LevelDraft::Finish();
    };
    change(5);
    const size_t before = GetAllocatedBytes();
    change(50);
    EXPECT_LT(GetAllocatedBytes(), before + 20 * level.ToBytes().size());
    EXPECT_EQ(LevelDraft::Read().value().level, level);
    LevelDraft::Forget();
    LevelDraft::Finish();
}

TEST(LevelDraft, OfAnotherGameGivesWayOnlyToUnsavedWork) {
    const OtherHome home;
    const std::string path = JoinPath(GetDocumentsPath(), "Draft.lvl");
    const LevelStore level = MakeLevel("Hills");
    const auto read = [&] {
        LevelDraft::Finish();
        std::string bytes;
        ReadWholeFileToString(bytes, path);
        return bytes;
    };
    const LevelDraft::Draft unsaved = {level}, saved = {.level = level, .savedTrack = level.GetTrackDigest()};
    LevelDraft::Keep(saved);
    EXPECT_NE(read(), "");
    ASSERT_TRUE(WriteBufferToNewFile("Other", 5, path));
    LevelDraft::Keep(saved);
    EXPECT_EQ(read(), "Other");
    LevelDraft::Forget();
    EXPECT_EQ(read(), "Other");
    LevelDraft::Keep(unsaved);
    EXPECT_NE(read(), "Other");
    LevelDraft::Forget();
    EXPECT_EQ(read(), "");
}
