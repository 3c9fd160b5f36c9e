#include "Runtime/Camera/Halo.h"

#include "Runtime/Camera/Light.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

class HaloTest : public RenderFixture {
protected:
    static constexpr std::string_view kCamera = R"(
  - Camera: {tag: MainCamera, components: [Camera: {m_BackGroundColor: [0, 0, 0, 1], m_CullingMask: [Default]}]})";

    uint32_t LookFrom(float z) {
        Find<Transform>("Camera").SetPosition({0, 0, z});
        RunFrames();
        return GetMiddlePixel();
    }
};

} // namespace

TEST_F(HaloTest, GlowAroundLightsAndPoints) {
    StartLevel(R"(
  - Lamp: {components: [Transform: {m_LocalPosition: [-4, 1, 11]}, Light: {m_DrawHalo: true, m_Color: ffb040, m_Range: 7, m_Intensity: 2}]}
  - Blue: {components: [Transform: {m_LocalPosition: [2, 2, 10]}, Halo: {m_Color: 3060ff, m_Size: 2.5}]}
  - Red: {components: [Transform: {m_LocalPosition: [4, 1, 10]}, Halo: {m_Color: ff4030, m_Size: 2}]}
  - Behind: {components: [Transform: {m_LocalPosition: [2, -3, 14]}, Halo: {m_Color: 80ff90, m_Size: 3}]}
  - Unseen: {layer: Water, components: [Transform: {m_LocalPosition: [0, 0, 10]}, Halo]})",
               kCamera);
    AddThing(MakeBall(), MakeMaterial(kLit), {0.5f, -2.5f, 9}, Vector3f::kOne * 1.2f);
    RunFrames();
    ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Camera/Halos.png");
}

TEST_F(HaloTest, FadesNearTheCameraAndStaysWhereItAwoke) {
    StartLevel("\n  - Glow: {components: [Halo: {m_Color: c8c8c8, m_Size: 2}]}", kCamera);
    GetManager<HaloManager>()->Awake(kAwakeCreated); // doesn't make it draw twice
    EXPECT_THAT(LookFrom(-4), Shows(0xC8C8C8));
    EXPECT_THAT(LookFrom(-3), Shows(0x646464));
    EXPECT_THAT(LookFrom(-1.8f), Shows(0));

    Find<Transform>("Glow").SetPosition({50, 0, 0});
    EXPECT_THAT(LookFrom(-4), Shows(0xC8C8C8));
    Find<Halo>("Glow").Awake(kAwakeCreated);
    EXPECT_THAT(LookFrom(-4), Shows(0));
}

TEST_F(HaloTest, FollowsItsLight) {
    StartLevel("\n  - Lamp: {components: [Light: {m_DrawHalo: true, m_Range: 4}]}", kCamera);
    EXPECT_THAT(LookFrom(-9), Shows(0x808080));
    Find<Light>("Lamp").SetColor(kRed);
    Find<Transform>("Lamp").SetPosition({0, 0, -6});
    EXPECT_THAT(LookFrom(-9), Shows(0x400000));
    Find<Light>("Lamp").SetEnabled(false);
    EXPECT_THAT(LookFrom(-9), Shows(0));
}

TEST_F(HaloTest, AllAreOneDrawUpToALimit) {
    StartLevel("", kCamera);
    for (size_t i = 0; i <= HaloManager::kMaxHalos; ++i) AddComponent<Halo>(CreateGameObjectWithComponents("Glow"));
    LookFrom(-500);
    const GfxDeviceStats& stats = GetGfxDevice().GetStats();
    EXPECT_EQ(stats.drawCalls, 1);
    EXPECT_EQ(stats.primitives, 19 * 3120);
    EXPECT_EQ(stats.effectivePrimitives, 21 * 3120 - 2);
}
