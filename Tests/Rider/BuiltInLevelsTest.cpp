// The program `rider` proves all levels, which takes too long with sanitisers. Here it is kept working.

#include "Game/Levels/LevelStore.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Rider/ProvingGround.h"
#include "Tests/SourceFolder.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::IsEmpty;

static size_t CountLevelFiles() {
    const std::filesystem::directory_iterator files(GetSourceFolder() + "/Content/Tracks");
    return std::ranges::count_if(files, [](const auto& file) { return file.path().extension() == ".level"; });
}

TEST(BuiltInLevels, AreAllThereWithPicturesAndUseEveryKindOfThing) {
    const ProvingGround ground;
    EXPECT_EQ(ground.GetLevels().size(), CountLevelFiles()) << "Content/Levels/Loader.yaml lists them";
    std::set<int> kinds;
    for (const std::string& name : ground.GetLevels()) {
        LevelStore level(ToLevelFileName(name));
        ASSERT_EQ(level.Read(LevelStore::kBuiltIn), LevelReading::Done) << name;
        EXPECT_THAT(level.Data, testing::Not(IsEmpty())) << name << " lacks its picture: run 'rider pictures'";
        for (const LevelObjectRecord& record : level.Records) kinds.insert(ThingName::Parse(record.Name)->kind);
    }
    EXPECT_EQ(kinds.size(), kThingKinds.size()) << "A kind of thing stands in no level";
}

TEST(BuiltInLevels, TheLastIsWonByItsPlanAndNotByTheThrottle) {
    const ReportedMessages reported;
    ProvingGround ground;
    const std::string level = ground.GetLevels().back();
    ground.Open(level, 0);
    EXPECT_FALSE(ground.Ride(FollowPlan({}), 0).isWon);
    EXPECT_TRUE(ground.RideUntilWon(ReadPlans(level)[0]).isWon);
    EXPECT_THAT(reported.messages, IsEmpty());
}
