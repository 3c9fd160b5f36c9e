#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Tests/Runtime/Engine/Actor.h"

using Activation = PlayerWithActors;

/// Scripts hear of it in the midst of it, and may change their minds or tear the object apart.
TEST_F(Activation, LeavesNoObjectHalfSwitched) {
    const auto turnOff = [] { FindGameObject("Wall")->Deactivate(kDeactivateByCode); };
    const auto turnOffAndOn = [&] {
        const Ref<GameObject> wall = FindGameObject("Wall");
        turnOff();
        wall->Activate();
    };
    const auto changeLevel = [] { Application::LoadLevel("Other"); };
    struct {
        const char* message;
        std::function<void(Actor&)> deed;
        std::function<void()> turn;
        bool isSolid;
    } const cases[] = {
        {"Wall.OnDisable", [](Actor& actor) { actor.GetGameObject().Activate(); }, turnOff, true},
        {"Wall.OnDisable", [](Actor& actor) { Script::DestroyImmediate(actor); }, turnOff, false},
        {"Wall.OnEnable", [](Actor& actor) { Script::DestroyImmediate(actor); }, turnOffAndOn, true},
        {"Wall.OnDisable", [](Actor& actor) { Script::DestroyImmediate(actor.GetComponent<BoxCollider>()); }, turnOff,
         false},
        {"Neighbour.OnDisable", [](Actor& actor) { Script::GetGameObject(actor.Props[0]).Activate(); }, changeLevel,
         false},
    };
    for (const auto& [message, deed, turn, isSolid] : cases) {
        SCOPED_TRACE(message);
        StartPlayer(R"(
BuildSettings: {levels: [Levels/First, Levels/Other]}
PlayerSettings: {defaultScreenWidth: 16, defaultScreenHeight: 16}
--- # Levels/First
objects:
  - House:
      children:
        - Wall: {components: [Actor, BoxCollider]}
        - Neighbour: {components: [Actor: {Props: [../Wall]}]}
--- # Levels/Other
objects: []
)");
        RunFrames();
        parts[message] = deed;
        turn();
        RunFrames(2);
        EXPECT_EQ(GetPhysicsManager().RaycastTest({0, 0, -9}, Vector3f::kForward, 20, ~0u), isSolid);
        parts.clear();
        StopPlayer();
    }
}
