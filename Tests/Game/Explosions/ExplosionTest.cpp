#include "Game/Explosions/ExplosionController.h"
#include "Game/Explosions/ExplosionEmitterParts.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Scripting/MonoManager.h"
#include "Tests/Game/Explosions/EffectsFolder.h"
#include "Tests/Pictures.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <map>

using testing::IsEmpty;

namespace {

class Explosions : public PlayerFixture {
protected:
    void Start(const std::string& objects) {
        StopPlayer();
        m_Data.reset(new DataFolder(MakeEffectsFolder(objects, 256)));
        StartPlayer(*m_Data);
        RunFrames(2);
    }
    void TearDown() override {
        StopPlayer();
        EXPECT_THAT(m_Reported.messages, IsEmpty());
    }

    static void ExplodeAll() {
        for (MonoBehaviour* component : FindAllObjects<MonoBehaviour>())
            if (auto* controller = dynamic_cast<ExplosionController*>(component->GetScript())) controller->Explode();
    }
    static std::map<std::string_view, size_t> CountParticles() {
        std::map<std::string_view, size_t> counts;
        for (ParticleEmitter* emitter : FindAllObjects<ParticleEmitter>())
            if (!emitter->GetParticles().empty()) counts[emitter->GetName()] += emitter->GetParticles().size();
        return counts;
    }
    /// Of all that isn't an asset.
    static auto CountObjects() {
        return std::ranges::count_if(FindAllObjects<Object>(), [](Object* object) { return !object->IsPersistent(); });
    }
    static auto CountLights() { return std::ranges::count_if(GetLightList(), std::identity()); }

    const std::string m_Camera = R"(
  - Camera:
      tag: MainCamera
      components: [Transform: {m_LocalPosition: [0, 30, -300]}, Camera: {m_BackGroundColor: [0.6, 0.7, 0.75, 1]}]
)";

private:
    ReportedMessages m_Reported;
    std::unique_ptr<DataFolder> m_Data;
};

TEST_F(Explosions, AddTheUsualPartsAndScaleThem) {
    Start(R"(
  - Bomb:
      components:
        - ExplosionController: {Size: 60, Duration: 6, Detail: 0.5, Color: [0, 0, 1, 0.25], ExplodeOnStart: false}
        - ExplosionEmitterPartA: {FollowsController: false, MinDelay: 1, MaxDelay: 1}
        - ExplosionEmitterPartB: {DetailThreshold: 0.6})"); // and no camera
    for (int i = 0; i < 2; ++i) Script::GetComponent<ExplosionController>(FindGameObject("Bomb"))->ApplySettings();
    const Ref<ExplosionPart> flash = Script::GetComponent<ExplosionEmitterPartC>(FindGameObject("Bomb"));
    EXPECT_EQ(flash->Size, 2);
    EXPECT_EQ(flash->TimeScale, 2);
    EXPECT_EQ(flash->Color, (ColorRGBAf{0.75f, 0.75f, 1, 0.8125f}));

    ExplodeAll();
    EXPECT_EQ(CountParticles(),
              (std::map<std::string_view, size_t>{
                  {"Heart", 1}, {"Flames", 1}, {"Soot", 2}, {"Smoke", 2}, {"Fumes", 2}, {"Sparks", 25}, {"Flash", 1}}));
    RunFrames(4);
    EXPECT_EQ(CountParticles()["Puffs"], 0u);
    RunFrames(3);
    EXPECT_EQ(CountParticles()["Puffs"], 50u);
}

TEST_F(Explosions, PushEachKindOfBodyByItsOwnMeasure) {
    const std::string body = "Rigidbody: {m_Mass: 100, m_UseGravity: false, m_Constraints: 112}";
    const std::string ball = "SphereCollider: {m_IsTrigger: true}, Transform: {m_LocalPosition: [25.5, 0, 0]}";
    Start("  - Bomb: {components: [ExplosionController: {Size: 30, ExplodeOnStart: false}]}\n"
          "  - Stone: {components: [" +
          body + ", " + ball +
          "]}\n"
          "  - Crate: {layer: 11, components: [" +
          body + ", " + ball +
          "]}\n"
          "  - Bike: {components: [" +
          body +
          ", Transform: {m_LocalPosition: [25, 0, 0]}],"
          " children: [Rear wheel: {components: [" +
          body +
          ", SphereCollider: {m_IsTrigger: true}]}]}\n"
          "  - Mill: {children: [Rear wheel: {components: [" +
          body + ", " + ball +
          "]}]}\n"
          "  - Stack: {components: [" +
          body + "], children: [Parts: {children: [Part: {layer: 11, components: [" + ball +
          "]}]}]}\n"
          "  - Far: {components: [" +
          body + ", SphereCollider: {}, Transform: {m_LocalPosition: [60, 0, 0]}]}\n");
    ExplodeAll();
    RunFrames();
    constexpr float kPlain = 4000 * 0.5f * 0.02f / 100; // at half the radius, for one step
    const std::pair<const char*, float> cases[] = {{"Stone", 1},           {"Crate", 100}, {"Bike", 35},
                                                   {"Mill/Rear wheel", 1}, {"Stack", 20},  {"Far", 0}};
    for (const auto& [name, factor] : cases)
        EXPECT_NEAR(FindGameObject(name)->GetComponent<Rigidbody>()->GetVelocity().x, kPlain * factor,
                    kPlain * factor * 0.05f)
            << name;
}

TEST_F(Explosions, LookTheSameOnAScaledThingAndWhenSetOffAgain) {
    for (const std::string scale : {"[1, 1, 1]", "[50, 50, 50]"}) {
        Start(m_Camera + "  - Dynamite: {prefab: Prefabs/Effects/DynamiteExplosion, set: {Transform.m_LocalScale: " +
              scale + "}}");
        GetManager<MonoManager>()->GetRandomGenerator() = RandomGenerator(1);
        ExplodeAll();
        RunFrames(90);
        ExplodeAll();
        RunFrames(4);
        ExpectPicture(ReadPicture(256, 192), "Tests/Game/Explosions/Dynamite.png");
    }
}

TEST_F(Explosions, TenAtATimeLeaveNothingBehind) {
    std::string objects =
        m_Camera + "  - Stone: {components: [Rigidbody: {m_IsKinematic: true}, SphereCollider: {}]}\n";
    for (int i = 0; i < 10; ++i)
        objects += "  - Mine: {prefab: Prefabs/Effects/MineExplosion, set: {ExplosionForcePart.HitEffect: "
                   "Prefabs/Effects/Sparks, "
                   "ExplosionForcePart.HitEffectLifetime: 2}}\n";
    Start(objects);
    const auto untouched = CountObjects();
    ExplodeAll();
    EXPECT_EQ(CountLights(), 1);
    RunFrames(70);
    const auto prepared = CountObjects();
    for (int i = 0; i < 2; ++i) { // the second time into the first
        ExplodeAll();
        RunFrames(2);
    }
    EXPECT_TRUE(FindGameObject("Stone")->GetComponent<Transform>()->GetChildCount() > 0);
    RunFrames(70);
    EXPECT_EQ(CountObjects(), prepared);
    EXPECT_THAT(CountParticles(), IsEmpty());
    EXPECT_EQ(CountLights(), 0);

    ExplodeAll();
    Application::LoadLevel(0);
    RunFrames(3);
    EXPECT_EQ(CountObjects(), untouched);
}

TEST_F(Explosions, ACopyOfOneThatWentOffGoesOffToo) {
    Start(m_Camera + "  - Mine: {prefab: Prefabs/Effects/MineExplosion}");
    ExplodeAll();
    auto particles = CountParticles();
    Script::Instantiate(FindGameObject("Mine"));
    RunFrames(70);
    ExplodeAll();
    for (auto& [name, count] : particles) count *= 2;
    EXPECT_EQ(CountParticles(), particles);
}

TEST_F(Explosions, EffectsThatEndTakeAllOfThemselvesAlong) {
    Start(m_Camera);
    const auto without = CountObjects();
    Start(m_Camera + R"(
  - Bomb: {components: [ExplosionController: {AutoBillboard: true}]}
  - Goal: {prefab: Prefabs/Effects/GoalFireworks}
  - Puff: {prefab: Prefabs/Effects/TyrePuff}
  - Warm-up: {prefab: Prefabs/Effects/WarmUp})");
    EXPECT_EQ(CountParticles()["Rocket"], 110u) << "the others wait";
    RunFrames(25);
    EXPECT_GT(CountParticles()["Rocket"], 220u);
    RunFrames(85);
    EXPECT_EQ(CountObjects(), without);
}

} // namespace
