#include "Runtime/Camera/Light.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Camera/RenderSettings.h"
#include "Runtime/Camera/Skybox.h"
#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

constexpr std::string_view kSun = R"(
  - Sun:
      components:
        - Transform: {m_LocalRotation: [40, 30, 0]}
        - Light: {m_Type: 1, m_Intensity: 0.45})";
constexpr std::string_view kNoAmbient = "\nRenderSettings: {m_AmbientLight: [0, 0, 0, 1]}";

std::string LightText(std::string_view fields, std::string_view transform = "") {
    return "\n  - Lamp: {components: [{Transform: {" + std::string(transform) + "}}, {Light: {" + std::string(fields) +
           "}}]}";
}

/// Red on the left, green on the right.
void AddLightmap() {
    Texture2D* lightmap = MakeBuiltinTexture(16, 16, TextureFormat::RGBA32, [](int x, int) {
        return x < 8 ? ColorRGBA32{255, 0, 0, 255} : ColorRGBA32{0, 255, 0, 255};
    });
    GetManager<LightmapSettings>()->AppendLightmaps(std::array{LightmapData{lightmap, {}}});
}

Material* MakeSky() {
    std::string passes = "Cull Off ZWrite Off Fog { Mode Off }";
    for (const char* color : {".6,.8,1", "1,1,0", "1,0,0", "0,1,1", "1,1,1", "0,1,0"})
        passes += std::string("Pass { Color (") + color + ",1) }";
    return MakeMaterial(passes);
}

using RenderLoopTest = RenderFixture;

} // namespace

TEST_F(RenderLoopTest, DrawsAMixedSceneUnderASky) {
    StartLevel(
        std::string(kSun) +
            LightText("m_Color: [1, 0.4, 0, 1], m_Range: 9, m_Intensity: 3", "m_LocalPosition: {x: -5, y: -1, z: 9}") +
            LightText("m_Type: 0, m_Color: [0.2, 0.4, 1, 1], m_Range: 30, m_SpotAngle: 50, m_Intensity: 2",
                      "m_LocalPosition: {x: 4, y: 3, z: 9}, m_LocalRotation: [90, 0, 0]") +
            "\nRenderSettings: {m_Fog: true, m_FogMode: 1, m_LinearFogStart: 12, m_LinearFogEnd: 45,"
            " m_FogColor: [0.6, 0.8, 1, 1]}",
        "\n  - Camera: {tag: MainCamera, components: [Camera]}");
    RenderSettings::SetSkybox(MakeSky());
    AddLightmap();
    Mesh* ball = MakeBall();
    Material* clay = MakeMaterial(kLit, {0.9f, 0.85f, 0.8f, 1});
    AddThing(MakeSquare(120, 120), MakeMaterial(kLit, {0.4f, 0.6f, 0.3f, 1}), {0, -3, 25}, Vector3f::kOne * 40)
        .GetComponent<Transform>()
        ->SetEulerAngles({90, 0, 0});
    for (int i = 0; i < 6; ++i) AddThing(ball, clay, {-3, -2, 10 + 5.0f * i});
    AddThing(ball, clay, {0, -2.5f, 8}, {1.5f, 0.5f, 1});
    AddThing(ball, clay, {4, -2, 10}, {-1, 1, 1});
    AddThing(MakeSquare(), clay, {-5, 3, 12}).SetLightmapIndex(0);
    AddThing(MakeSquare(), MakeMaterial(kFlat, {1, 1, 0, 1}), {-2, 3, 12}).SetLightmapIndex(0);
    AddThing(MakeSquare(), nullptr, {6, 3, 12});
    AddThing(MakeSquare(), MakeMaterial(kGlass, {1, 0, 0, 0.6f}), {1, 0, 7});
    AddThing(MakeSquare(), MakeMaterial(kGlass, {0, 0, 1, 0.6f}), {2.5f, 1, 9});
    AddThing(ball, clay, {1, -1.5f, 12});
    RunFrames();
    ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Camera/MixedScene.png");
}

TEST_F(RenderLoopTest, BlendsFromFarToNearOverTheOpaqueAndTheSky) {
    for (const bool nearFirst : {false, true}) {
        StartLevel();
        RenderSettings::SetSkybox(MakeMaterial("Cull Off ZWrite Off Pass { Color (1, 1, 1, 1) }"));
        const float order = nearFirst ? 1 : -1;
        AddThing(MakeSquare(), MakeMaterial(kGlass, {1, 0, 0, 0.5f}), {0, 0, 10 - order}, {6, 1, 1});
        AddThing(MakeSquare(), MakeMaterial(kGlass, {0, 0, 1, 0.5f}), {0, 0, 10 + order}, {6, 1, 1});
        AddThing(MakeSquare(), MakeMaterial(kFlat, kGreen), {-4, 0, 20});
        AddThing(MakeSquare(), MakeMaterial(kFlat, kGreen), {4, 0, 5});
        RunFrames();
        EXPECT_THAT(GetPixelAt({-4, 0, 1}), Shows(nearFirst ? 0x804040 : 0x404080));
        EXPECT_THAT(GetPixelAt({0, 0, 1}), Shows(nearFirst ? 0xBF4080 : 0x8040BF));
        EXPECT_THAT(GetPixelAt({4, 0, 1}), Shows(0x00FF00));
    }
}

TEST_F(RenderLoopTest, QueuesGoBeforeDistanceAndRenderablesBeforeTheObjectsOfTheirQueue) {
    struct Witness final : Renderable {
        void Render(const Camera&) override { drawsBefore.push_back(GetGfxDevice().GetStats().drawCalls); }
        std::vector<int> drawsBefore;
    } witness;
    StartLevel();
    const auto add = [](const char* queue, const ColorRGBAf& color, float z) {
        const std::string subShader = "Tags { \"Queue\" = \"" + std::string(queue) + "\" } ZTest Always ";
        AddThing(MakeSquare(), MakeMaterial(subShader + std::string(kFlat), color), {0, 0, z});
    };
    add("Overlay", kBlue, 30);
    add("Transparent", kGreen, 20);
    add("Geometry", kRed, 10);
    for (const int queue : {3000, 2000, 2501, 4500}) GetRenderManager().AddRenderable(queue, witness);
    RunFrames();
    GetRenderManager().RemoveRenderable(witness);
    RunFrames();
    EXPECT_THAT(GetMiddlePixel(), Shows(0x0000FF));
    EXPECT_THAT(witness.drawsBefore, testing::ElementsAre(0, 1, 1, 3));
}

TEST_F(RenderLoopTest, DrawsThePassesThatSuitTheObject) {
    StartLevel();
    AddLightmap();
    Material* material = MakeMaterial(R"(Blend One One
        Pass { Tags { "LightMode" = "Vertex" } Color (1, 0, 0, 1) }
        Pass { Tags { "LightMode" = "VertexLM" } Color (0, 1, 0, 1) }
        Pass { Color (0, 0, 0.5, 1) }
        Pass { Tags { "RequireOptions" = "SoftVegetation" } Color (0, 0, 0.5, 1) })");
    AddThing(MakeSquare(), material, {-4, 0, 10});
    AddThing(MakeSquare(), material, {0, 0, 10}).SetLightmapIndex(0);
    AddThing(MakeSquare(), material, {4, 0, 10}).SetLightmapIndex(7); // which the level doesn't have
    for (const int level : {0, 3}) {
        GetManager<QualitySettings>()->SetCurrentLevel(level);
        RunFrames();
        const int blue = level == 0 ? 0x80 : 0xFF;
        EXPECT_THAT(GetPixelAt({-4, 0, 10}), Shows(0xFF0000 | blue));
        EXPECT_THAT(GetPixelAt({0, 0, 10}), Shows(0x00FF00 | blue));
        EXPECT_THAT(GetPixelAt({4, 0, 10}), Shows(0xFF0000 | blue));
    }
}

TEST_F(RenderLoopTest, EachObjectShowsItsPartOfTheLightmapAndUnlitOnesStay) {
    StartLevel(R"(
  - Left:
      components:
        - Transform: {m_LocalPosition: {x: -4, y: 0, z: 10}}
        - MeshFilter
        - MeshRenderer: {m_LightmapIndex: 0, m_LightmapTilingOffset: {x: 0.4, y: 1, z: 0.05, w: 0}}
  - Right:
      components:
        - Transform: {m_LocalPosition: {x: 4, y: 0, z: 10}}
        - MeshFilter
        - MeshRenderer: {m_LightmapIndex: 0, m_LightmapTilingOffset: {x: 0.4, y: 1, z: 0.55, w: 0}})");
    AddLightmap();
    Material* lit = MakeMaterial(kLit);
    for (const char* name : {"Left", "Right"}) {
        Find<MeshFilter>(name).SetMesh(MakeSquare());
        Find<Renderer>(name).SetMaterial(lit);
    }
    AddThing(MakeSquare(), MakeMaterial(kFlat, kBlue), kAhead).SetLightmapIndex(0);
    RunFrames();
    EXPECT_THAT(GetPixelAt({-4, 0, 10}), Shows(0xFF0000));
    EXPECT_THAT(GetPixelAt({4, 0, 10}), Shows(0x00FF00));
    EXPECT_THAT(GetMiddlePixel(), Shows(0x0000FF));
}

TEST_F(RenderLoopTest, OfNineLightsTheLeastImportantIsLeftOut) {
    const struct {
        const char* ninth;
        const char* transform;
        int color;
    } cases[] = {
        {"m_Type: 1, m_Color: [0, 1, 0, 1], m_Intensity: 0.02", "", 0xCC0000},
        {"m_Type: 1, m_Color: [0, 1, 0, 1], m_Intensity: 0.1", "", 0xB33300},
        {"m_Type: 1, m_Color: [0, 1, 0, 1], m_Intensity: 0.02, m_Shadows: {m_Type: 1}", "", 0xB30A00},
        {"m_Type: 1, m_Color: [0, 1, 0, 1], m_Intensity: 0.02, m_RenderMode: 1", "", 0xB30A00},
        {"m_Type: 1, m_Color: [0, 1, 0, 1], m_Intensity: 0.5, m_RenderMode: 2", "", 0xCC0000},
        // As bright as the others, from behind.
        {"m_Type: 1, m_Color: [1, 0, 0, 1], m_Intensity: 0.05", "m_LocalRotation: [0, 180, 0]", 0xCC0000},
        // Bright where it stands, but not here.
        {"m_Color: [0, 1, 0, 1], m_Intensity: 0.4, m_Range: 11", "", 0xCC0000},
    };
    std::string eight;
    for (int i = 0; i < 8; ++i) eight += LightText("m_Type: 1, m_Color: [1, 0, 0, 1], m_Intensity: 0.05");
    const auto textOf = [&](const auto& one) {
        return eight + LightText(one.ninth, one.transform) + std::string(kNoAmbient);
    };
    ForEachLevel(cases, textOf, [&](const auto& one) {
        AddThing(MakeSquare(), MakeMaterial(kLit), kAhead);
        RunFrames();
        EXPECT_THAT(GetMiddlePixel(), Shows(one.color));
    });
}

TEST_F(RenderLoopTest, LightsReachOnlyWhatTheyShould) {
    const struct {
        const char* light;
        const char* transform;
        bool reaches;
    } cases[] = {
        {"m_Range: 11", "", true},
        {"m_Range: 9", "", false},
        {"m_Range: 11", "m_LocalPosition: {x: 9, y: 9, z: 0}", false}, // the corner of its box, not its sphere
        {"m_Range: -3", "m_LocalPosition: {x: 0, y: 0, z: 9}", false},
        {"m_Type: 0, m_Range: 11", "", true},
        {"m_Type: 0, m_Range: 11", "m_LocalRotation: [0, 180, 0]", false},
        {"m_Type: 1, m_CullingMask: {m_Bits: 2}", "", false},
        {"m_Type: 1, m_Lightmapping: 2", "", true},
        {"m_Type: 1, m_Lightmapping: 2, m_ActuallyLightmapped: true", "", false},
        {"m_Type: 1, m_Lightmapping: 1, m_ActuallyLightmapped: true", "", true},
        {"m_Type: 1, m_Enabled: false", "", false},
    };
    const auto textOf = [](const auto& one) {
        return LightText(std::string(one.light) + ", m_Intensity: 8", one.transform) + std::string(kNoAmbient);
    };
    ForEachLevel(cases, textOf, [&](const auto& one) {
        AddThing(MakeSquare(), MakeMaterial(kLit), kAhead, Vector3f::kOne * 0.5f);
        RunFrames();
        EXPECT_EQ(GetMiddlePixel() >> 8 != 0, one.reaches);
    });
}

TEST_F(RenderLoopTest, LightsFollowWhatScriptsSet) {
    StartLevel(LightText("m_Range: 1") + std::string(kNoAmbient));
    AddThing(MakeSquare(), MakeMaterial(kLit), kAhead);
    Light& light = Find<Light>("Lamp");
    const auto draw = [&] { return RunFrames() ? GetMiddlePixel() : 0; };
    EXPECT_THAT(draw(), Shows(0));
    light.SetRange(50);
    EXPECT_THAT(draw(), Shows(0xFAFAFA));
    light.SetType(kLightDirectional);
    light.SetColor(kGreen);
    light.SetIntensity(0.25f);
    EXPECT_THAT(draw(), Shows(0x008000));
    light.GetComponent<Transform>()->SetEulerAngles({60, 0, 0});
    EXPECT_THAT(draw(), Shows(0x004000));
    light.SetEnabled(false);
    EXPECT_THAT(draw(), Shows(0));
}

TEST_F(RenderLoopTest, ScaledAndMirroredObjectsAreAsBrightAsThePlainOne) {
    constexpr Vector3f kScales[] = {{1, 1, 1},  {0.5f, 0.5f, 0.5f},  {0.9f, 0.9f, 0.9f}, {0.5f, 2, 7},
                                    {-1, 1, 1}, {0.8f, -1.5f, 0.1f}, {-1, -1, 1}};
    for (const std::string_view batching : {"enableDynamicBatching: true", "enableDynamicBatching: false"}) {
        StartLevel(kSun, kFlatCamera, batching);
        Mesh *square = MakeSquare(), *ball = MakeBall();
        Material* material = MakeMaterial(kLit);
        for (float x = -6.75f; const Vector3f& scale : kScales) {
            AddThing(square, material, {x, 3, 20}, scale);
            AddThing(square, material, {x, 0.5f, 20}, scale * 0.25f);
            AddThing(ball, material, {x, -3, 20}, scale);
            x += 2.25f;
        }
        RunFrames();
        EXPECT_EQ(GetGfxDevice().GetStats().batchedObjects > 0, batching.ends_with("true"));
        // Twice the half of the ambient light, and twice the sun times the cosines of 40 and 30 degrees.
        for (float x = -6.75f; x < 7; x += 2.25f)
            for (const float y : {3.0f, 0.5f}) EXPECT_THAT(GetPixelAt({x, y, 20}), Shows(0xCBCBCB)) << x << " " << y;
        ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Camera/ScaledAndMirrored.png");
    }
}

TEST_F(RenderLoopTest, TheSkyTurnsWithTheWorldAndACameraCanHaveItsOwn) {
    StartLevel("\n--- # Materials/Own\nMaterial: {}", R"(
  - Camera:
      tag: MainCamera
      components:
        - Camera: {field of view: 100}
        - Skybox: {m_Enabled: false, m_CustomSkybox: Materials/Own})");
    RenderSettings::SetSkybox(MakeSky());
    Transform& transform = Find<Transform>("Camera");
    transform.SetPosition({50000, 300, 0});
    const std::pair<Vector3f, int> sides[] = {{{0, 0, 0}, 0x99CCFF},   {{0, 180, 0}, 0xFFFF00}, {{0, 90, 0}, 0xFF0000},
                                              {{0, -90, 0}, 0x00FFFF}, {{-90, 0, 0}, 0xFFFFFF}, {{90, 0, 0}, 0x00FF00}};
    for (const auto& [angles, color] : sides) {
        transform.SetEulerAngles(angles);
        RunFrames();
        EXPECT_THAT(GetMiddlePixel(), Shows(color));
    }
    Skybox& own = Find<Skybox>("Camera");
    own.SetEnabled(true);
    own.GetMaterial()->SetShader(&MakeMaterial("Cull Off Pass { Color (0, 0, 1, 1) }")->GetShader());
    RunFrames();
    EXPECT_THAT(GetPixel(0, 0), Shows(0x0000FF)) << "one picture covers the view, however wide that is";
}

TEST_F(RenderLoopTest, AGrabPassCopiesWhatLiesBehindEachObject) {
    StartLevel();
    Material* negative = MakeMaterial(R"(Tags { "Queue" = "Transparent" } GrabPass {}
        Pass { SetTexture [_GrabTexture] { combine one - texture } })");
    AddThing(MakeSquare(), MakeMaterial(kFlat, kRed), {3, 3, 20}, Vector3f::kOne * 2);
    AddThing(MakeSquare(), negative, {3, 3, 10});
    AddThing(MakeSquare(), negative, {4, 3, 5});
    RunFrames(2);
    EXPECT_THAT(GetPixelAt({2.5f, 3, 1}), Shows(0x00FFFF));
    EXPECT_THAT(GetPixelAt({3.5f, 3, 1}), Shows(0xFF0000));
}

TEST_F(RenderLoopTest, AReplacementShaderDrawsTheObjectsWithItsTags) {
    StartLevel();
    AddThing(MakeSquare(), MakeMaterial(R"(Tags { "Kind" = "Rock" } Pass {})", kGreen), {-4, 0, 10});
    AddThing(MakeSquare(), MakeMaterial(R"(Tags { "Kind" = "Tree" } Pass {})"), kAhead);
    AddThing(MakeSquare(), MakeMaterial(kFlat), {4, 0, 10});
    Shader& replacement = MakeMaterial(R"(Tags { "Kind" = "Tree" } Pass { Color (1, 0, 0, 1) } }
                               SubShader { Tags { "Kind" = "Rock" } Pass { Color [_Color] })")
                              ->GetShader();
    RunFrames();
    Camera::GetMain()->RenderWithShader(replacement, "Kind");
    EXPECT_THAT(GetPixelAt({-4, 0, 10}), Shows(0x00FF00));
    EXPECT_THAT(GetMiddlePixel(), Shows(0xFF0000));
    EXPECT_THAT(GetPixelAt({4, 0, 10}), Shows(0));
    Camera::GetMain()->RenderWithShader(replacement, "");
    EXPECT_THAT(GetPixelAt({4, 0, 10}), Shows(0xFF0000));
}
