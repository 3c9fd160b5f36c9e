// Also runs under the thread sanitiser.

#include "Game/Editor/LevelDraft.h"
#include "Platform/Folders.h"
#include "Tests/AllocatedBytes.h"

#include <gtest/gtest.h>

TEST(LevelDraft, IsTheLastOfManyChangesAndTheOthersTakeNoMemory) {
    const OtherHome home;
    LevelStore level("Hills");
    for (int x = -2200; x <= 2200; x += 40) level.Points.Push(Vector3(x, 0, 0));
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
}
