#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestScripts.h"

#include <gtest/gtest.h>

namespace {

class TestTurnstile : public Script {
public:
    struct Fare {
        int Coins = 1;
        std::string Name;
        SCRIPT_FIELDS(Coins, Name)
    };
    bool IsOpen = false;
    float Angle = 5;
    Ref<Transform> Arm;
    ScriptArray<Fare> Fares;
    int Passed = 0;
    SCRIPT_FIELDS(IsOpen, Angle, Arm, Fares)

    static inline int Visitors = 3;
    static inline std::string LastVisitor;
    SCRIPT_STATICS(Visitors, LastVisitor)
};

} // namespace

IMPLEMENT_SCRIPT(TestTurnstile)

namespace {

class ScriptFields : public PlayerFixture {
protected:
    void SetUp() override {
        RegisterTestScripts<TestTurnstile>();
        StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects:
  - Gate:
      components: [TestTurnstile: {IsOpen: true, Arm: Arm, Fares: [{Name: Child}, {Coins: 2}]}]
      children: [Arm]
)");
    }
};

} // namespace

TEST_F(ScriptFields, AreSetByTheSceneAndCopied) {
    const Ref<TestTurnstile> original = Script::GetComponent<TestTurnstile>(Script::Find("Gate"));
    original->Passed = 9;
    const Ref<TestTurnstile> copy = Script::GetComponent<TestTurnstile>(Script::Instantiate(Script::Find("Gate")));
    EXPECT_TRUE(copy->IsOpen);
    EXPECT_EQ(copy->Angle, 5);
    EXPECT_EQ(copy->Arm->GetParent().Get(), &copy->GetTransform());
    EXPECT_EQ(copy->Fares[0].Name, "Child");
    EXPECT_EQ(copy->Fares[0].Coins, 1);
    EXPECT_EQ(copy->Fares[1].Coins, 2);
    EXPECT_EQ(copy->Passed, 0) << "It isn't named";
}

TEST_F(ScriptFields, StaticsEndWithThePlayer) {
    TestTurnstile::Visitors = 40;
    TestTurnstile::LastVisitor = "Ada";
    StopPlayer();
    EXPECT_EQ(TestTurnstile::Visitors, 3);
    EXPECT_EQ(TestTurnstile::LastVisitor, "");
}

TEST_F(ScriptFields, AScriptIsAddedByItsNameLikeAnyComponent) {
    GameObject& gate = CreateGameObjectWithComponents("Side gate", {"Transform", "TestTurnstile"});
    EXPECT_TRUE(Script::GetComponent<TestTurnstile>(gate));
    std::string error;
    EXPECT_FALSE(AddComponentByClassName(gate, "MonoBehaviour", &error));
    EXPECT_EQ(error, "Can't add script behaviour because the script couldn't be found.");
}
