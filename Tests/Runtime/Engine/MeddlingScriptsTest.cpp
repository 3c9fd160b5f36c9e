#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Tests/Damage.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestScripts.h"

#include <random>
#include <set>

namespace {

std::mt19937 dice;
int Roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }

int deedsLeft = 0; // for this frame, or it might never end

/// Does anything to anybody in the midst of any message, and checks that its own messages come in their order.
class Meddler : public Script {
public:
    void Awake() { Hear(!m_IsEnabled && !m_IsGone); }
    void OnEnable() { Hear(!std::exchange(m_IsEnabled, true) && !m_IsGone); }
    void Start() { Hear(m_IsEnabled); }
    void Update() { Hear(m_IsEnabled); }
    void OnTriggerExit(Collider&) { Hear(!m_IsGone); }
    void OnLevelWasLoaded(int) { Hear(!m_IsGone); }
    void OnDisable() { Hear(std::exchange(m_IsEnabled, false)); }
    void OnDestroy() { Hear(!m_IsEnabled && !std::exchange(m_IsGone, true)); }

private:
    void Hear(bool isItsTurn) {
        EXPECT_TRUE(isItsTurn);
        if (deedsLeft > 0 && Roll(3) == 0) Meddle();
    }
    void Meddle();

    bool m_IsEnabled = false, m_IsGone = false;
};

} // namespace

IMPLEMENT_SCRIPT(Meddler)

void Meddler::Meddle() {
    --deedsLeft;
    const std::vector<GameObject*> all = FindAllObjects<GameObject>();
    GameObject& victim = Roll(2) ? GetGameObject() : *all[static_cast<size_t>(Roll(static_cast<int>(all.size())))];
    const bool isCrowded = all.size() > 40;
    switch (Roll(isCrowded ? 8 : 12)) {
    case 0: Destroy(victim); break;
    case 1: DestroyImmediate(victim); break;
    case 2: DestroyImmediate(victim.GetComponentAtIndex(Roll(victim.GetComponentCount()))); break;
    case 3: victim.Activate(); break;
    case 4: victim.Deactivate(kDeactivateByCode); break;
    case 5: SetEnabled(!GetEnabled()); break;
    case 6: GetTransform(victim).SetParent(Roll(2) ? &GetTransform() : nullptr); break;
    case 7: DontDestroyOnLoad(victim); break;
    case 8: AddComponent<BoxCollider>(victim); break;
    case 9: AddComponent<Meddler>(victim); break;
    default: Instantiate(victim); break;
    }
}

using MeddlingScripts = PlayerFixture;

TEST_F(MeddlingScripts, LeaveNothingHalfSwitchedOn) {
    RegisterTestScripts<Meddler>();
    StartPlayer(R"(
BuildSettings: {levels: [Levels/Town]}
PlayerSettings: {defaultScreenWidth: 16, defaultScreenHeight: 16}
--- # Levels/Town
objects:
  - House: {components: [Meddler, BoxCollider, Meddler], children: [Wall: {components: [Meddler, BoxCollider]}]}
  - Gate: {components: [Meddler, BoxCollider: {m_IsTrigger: true}]}
  - Ball: {components: [Rigidbody, Meddler, SphereCollider]}
)");
    const SilentConsole silence;
    for (int frame = 0; frame < 500; ++frame) {
        SCOPED_TRACE(frame);
        if (frame % 20 == 0) Application::LoadLevel(0);
        deedsLeft = 20;
        RunFrames();
        deedsLeft = 0;

        std::set<Collider*> expected, found;
        for (Component* component : FindAllObjects<Component>()) {
            if (auto* collider = DynamicCast<Collider>(component); collider && collider->IsActive())
                expected.insert(collider);
            if (auto* behaviour = DynamicCast<Behaviour>(component)) {
                EXPECT_EQ(behaviour->IsRegistered(), behaviour->IsActive() && behaviour->GetEnabled());
            }
        }
        std::vector<ShapeId> shapes;
        GetPhysicsScene().OverlapSphere({}, 1e6f, shapes);
        for (const ShapeId shape : shapes) found.insert(Collider::Of(shape));
        ASSERT_EQ(found, expected);
    }
}
