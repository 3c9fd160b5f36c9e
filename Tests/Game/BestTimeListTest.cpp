#include "Game/BestTimeList.h"

#include <gtest/gtest.h>

TEST(BestTimeList, KeepsTheNewTimesOfTwoGamesThatRunAtOnce) {
    const struct {
        const char *before, *ours, *theirs, *merged, *reason;
    } cases[] = {
        {"", "Hill;9", "Lake;8", "Hill;9|Lake;8", "Each has a new one"},
        {"Hill;9", "Hill;8", "Hill;7|Lake;5", "Hill;7|Lake;5", "Theirs is better"},
        {"Hill;9", "Hill;6", "Hill;7", "Hill;6", "Ours is better"},
        {"Hill;9|Lake;5", "Lake;5", "Hill;8|Lake;4", "Lake;4", "Ours has another track under the name"},
        {"Hill;9", "Hill;12", "Hill;9", "Hill;12", "It has been ridden since"},
    };
    for (const auto& [before, ours, theirs, merged, reason] : cases)
        EXPECT_EQ(BestTimeList::Merge(before, ours, theirs), merged) << reason;
}
