#include "Runtime/Graphics/BuiltinTextures.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

/// Adds warm light through a slide.
constexpr std::string_view kSpot = R"(
--- # Materials/Spot
Material: {m_Shader: Shaders/Spot}
--- # Shaders/Spot
Shader:
  m_Script: >
    Shader "Spot" { Properties { _Slide ("", 2D) = "white" { TexGen ObjectLinear } }
    SubShader { Pass { Blend One One ZWrite Off Offset -1, -1 Color (1, 0.8, 0.4, 1)
    SetTexture [_Slide] { Matrix [_Projector] combine primary * texture alpha } } } })";

class ProjectorTest : public RenderFixture {
protected:
    void Start(const std::string& objects, std::string_view camera = kFlatCamera) {
        StartLevel(objects + std::string(kSpot), camera);
        Texture2D* slide = MakeBuiltinTexture(64, 64, TextureFormat::Alpha8, [](int x, int y) {
            const Vector2f fromMiddle = {static_cast<float>(x) - 31.5f, static_cast<float>(y) - 31.5f};
            return ColorRGBA32::FromColorRGBAf({1, 1, 1, 1 - fromMiddle.LengthSquared() / (31 * 31)});
        });
        slide->SetWrapMode(kWrapClamp);
        for (Material* material : FindAllObjects<Material>())
            if (material->GetName() == "Spot") material->SetTexture("_Slide", slide);
    }
};

} // namespace

TEST_F(ProjectorTest, ThrowsItsSpotOnMovingThings) {
    Start(R"(
  - Sun: {components: [Transform: {m_LocalRotation: [50, 60, 0]}, Light: {m_Type: 1, m_Intensity: 0.2}]}
  - Lamp:
      components:
        - Transform: {m_LocalPosition: [-3, 7, -4], m_LocalRotation: [54, 37, 0]}
        - Projector: {m_Material: Materials/Spot, m_FieldOfView: 34})",
          R"(
  - Camera:
      components:
        - Transform: {m_LocalPosition: [0, 6, -8], m_LocalRotation: [36, 0, 0]}
        - Camera: {m_BackGroundColor: 101820, field of view: 45})");
    Material* paint = MakeMaterial(kLit, {0.4f, 0.6f, 1, 1});
    AddThing(MakeSquare(), paint, {}, {6, 4, 1}).GetComponent<Transform>()->SetEulerAngles({90, 0, 0});
    Transform& ball = *AddThing(MakeBall(), paint, {}).GetComponent<Transform>();
    Transform& egg = *AddThing(MakeBall(), paint, {}, {0.5f, 1, 0.5f}).GetComponent<Transform>();

    const Image strip(3 * kWidth, kHeight, TextureFormat::RGBA32);
    for (int step = 0; step < 3; ++step) {
        ball.SetPosition({-4.0f + 2.2f * static_cast<float>(step), 1, -0.5f});
        egg.SetPosition({1.0f + 1.2f * static_cast<float>(step), 1, 1});
        RunFrames();
        strip.ClipImage(step * kWidth, 0, kWidth, kHeight).BlitFrom(ReadPicture(kWidth, kHeight));
    }
    ExpectPicture(strip, "Tests/Runtime/Camera/ProjectedSpot.png");
}

TEST_F(ProjectorTest, LeavesOutWhatItOrTheCameraIgnores) {
    Start(R"(
  - Lamp:
      components:
        - Projector: {m_Material: Materials/Spot, m_Orthographic: true, m_OrthographicSize: 5, m_AspectRatio: 2,
                      m_NearClipPlane: 4, m_FarClipPlane: 20, m_IgnoreLayers: [Water]})",
          R"(
  - Camera:
      tag: MainCamera
      components:
        - Camera: {orthographic: true, orthographic size: 6, m_BackGroundColor: [0, 0, 0, 1],
                   m_CullingMask: [Default, Water]})");
    constexpr int kUnseen = 1, kWater = 4, kLitUp = 0xFFCC66;
    MeshRenderer& thing = AddThing(MakeSquare(), MakeMaterial(kFlat, ColorRGBAf::kBlack), kAhead);
    const auto look = [&] {
        RunFrames();
        return GetMiddlePixel();
    };
    EXPECT_THAT(look(), Shows(kLitUp));

    const auto map = [](const char* matrix, const Vector3f& point) {
        return TransformPoint3x4(Lumora::GetGlobalShaderValues().sheet.LookUpMatrix(matrix), point - kAhead);
    };
    EXPECT_NEAR(map("_Projector", {10, -5, 10}).x, 1, 1e-5f);
    EXPECT_NEAR(map("_Projector", {10, -5, 10}).y, 0, 1e-5f);
    EXPECT_NEAR(map("_ProjectorDistance", {1, 2, 4}).x, 0.2f, 1e-5f);
    EXPECT_NEAR(map("_ProjectorClip", {1, 2, 8}).x, 0.25f, 1e-5f);

    for (GameObject* moved : {thing.GetGameObject().Get(), FindGameObject("Lamp")}) {
        moved->SetLayer(kUnseen);
        EXPECT_THAT(look(), Shows(0));
        moved->SetLayer(0);
    }
    thing.GetGameObject()->SetLayer(kWater);
    EXPECT_THAT(look(), Shows(0));
    thing.GetGameObject()->SetLayer(0);
    thing.GetComponent<Transform>()->SetPosition({0, 0, 21});
    EXPECT_THAT(look(), Shows(0));
    thing.GetComponent<Transform>()->SetPosition(kAhead);
    EXPECT_THAT(look(), Shows(kLitUp));
    thing.SetMaterial(MakeMaterial("Tags { \"IgnoreProjector\" = \"True\" }" + std::string(kFlat), ColorRGBAf::kBlack));
    EXPECT_THAT(look(), Shows(0));
}
