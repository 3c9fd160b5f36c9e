#include "Game/Levels/LevelStore.h"
#include "Runtime/Shaders/TextAsset.h"
#include "Tests/TemporaryFolder.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class LevelImporter : public testing::Test {
protected:
    /// The mistakes. Without any, the level is in m_Level.
    std::vector<std::string> Import(const std::string& text) {
        std::ofstream(m_Folder / "Hill.level") << text;
        ContentErrors errors;
        for (Object* object : ImportFile(m_Folder / "Hill.level", {}, errors).objects) {
            EXPECT_EQ(m_Level.ReadFromData(DynamicCast<TextAsset>(object)->GetScript()), LevelReading::Done);
            Object::DeleteObject(object);
        }
        return errors.GetMessages();
    }

    const TemporaryFolder m_Folder;
    LevelStore m_Level{"Hill"};
};

const std::string kHill = "ground: [[-2200, 0], [-400, 0], [400, 200], [2200, 200]]\n";

} // namespace

TEST_F(LevelImporter, ThingsStandOnTheGroundOrWhereTheyAreTold) {
    ASSERT_THAT(
        Import(kHill + "things: [{Crate: 0, times: 2, step: 800}, {Plank: [0, 150], times: 2, step: [50, 10]}]"),
        testing::IsEmpty());
    ASSERT_EQ(m_Level.Records.size(), 4u);
    EXPECT_EQ(m_Level.Records[0].Position, (Vector3{0, 100, 0}));
    EXPECT_NEAR(m_Level.Records[0].Euler.z, 20.5f, 0.1f);
    EXPECT_EQ(m_Level.Records[1].Position, (Vector3{800, 200, 0}));
    EXPECT_EQ(m_Level.Records[1].Euler.z, 0);
    EXPECT_EQ(m_Level.Records[3].Position, (Vector3{50, 160, 0}));
}

TEST_F(LevelImporter, WhatTheEditorCouldNotMakeIsAMistake) {
    const std::pair<std::string, const char*> cases[] = {
        {"ground: [[-2200, 0], [0, 0], [80, 200], [2200, 200]]", "steeper"},
        {"ground: [[-2200, 0], [2200, 1300]]", "higher or lower"},
        {kHill + "things: [{Crate: [0, 90]}]", "below the ground"},
        {kHill + "things: [{Crate: 2000, times: 3, step: 200}]", "beyond its bounds"},
        {kHill + "things: [{Plank: [0, 200], turn: 30}]", "22.5"},
    };
    for (const auto& [text, mistake] : cases) EXPECT_THAT(Import(text), ElementsAre(HasSubstr(mistake))) << text;
}
