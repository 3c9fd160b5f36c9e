#include "Runtime/Scripting/Script.h"
#include "Tests/PlayerFixture.h"

namespace {

class LookingAround : public PlayerFixture {
protected:
    void SetUp() override {
        StartPlayer("BuildSettings: {levels: [Levels/First]}\n--- # Levels/First\nobjects: [Bike]\n");
    }
};

} // namespace

TEST_F(LookingAround, FollowingNothingIsAnErrorThatNamesItsLine) {
    Transform& root = Script::GetTransform(Script::Find("Bike"));
    EXPECT_THROW(root.GetChild(0), IndexOutOfRangeException);
    EXPECT_THROW(root.GetChild(-1), IndexOutOfRangeException);
    EXPECT_THROW(root.Find("Wheel")->GetName(), NullReferenceException);
    try {
        root.GetParent()->GetName();
        FAIL();
    } catch ([[maybe_unused]] const NullReferenceException& error) {
#if __has_include(<backtrace.h>) // which reads the program's lines
        EXPECT_EQ(error.FindScriptLine().line, __LINE__ - 4);
        EXPECT_EQ(error.FindScriptLine().file, "Tests/Runtime/BaseClasses/CheckedTest.cpp");
#endif
    }
}

TEST_F(LookingAround, FindsActiveObjectsByTheNamesThatTheyHaveNow) {
    const Ref<GameObject> first = Script::Find("Bike"), second = Script::CreateGameObject("Bike");
    EXPECT_EQ(Script::Find("Bike"), first);
    for (int i = 0; i < 3000; ++i) first->SetName("Wreck " + std::to_string(i));
    EXPECT_EQ(Script::Find("Wreck 2999"), first);
    EXPECT_FALSE(Script::Find("Wreck 2998"));
    EXPECT_EQ(Script::Find("Bike"), second);

    second->Deactivate(kDeactivateByCode);
    EXPECT_FALSE(Script::Find("Bike"));
    second->SetName("Spare");
    EXPECT_FALSE(Script::Find("Spare"));
    second->Activate();
    EXPECT_EQ(Script::Find("Spare"), second);
    Script::DestroyImmediate(second);
    EXPECT_FALSE(Script::Find("Spare"));
}
