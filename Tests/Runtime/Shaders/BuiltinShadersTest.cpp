// The shader texts that the game ships, in the real player.

#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Tests/Pictures.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestShapes.h"

namespace {

constexpr int kColumns = 9, kPictureSide = 864;

constexpr std::string_view kStage = R"(
BuildSettings: {levels: [Levels/Stage]}
PlayerSettings: {defaultScreenWidth: 864, defaultScreenHeight: 864}
--- # Levels/Stage
objects:
  - Camera:
      components:
        - Transform: {m_LocalPosition: {x: 8, y: -8, z: -10}}
        - Camera: {orthographic: true, orthographic size: 9, m_BackGroundColor: [0.35, 0.45, 0.55, 1]}
  - Sun:
      components:
        - Transform: {m_LocalRotation: [45, 40, 0]}
        - Light: {m_Type: 1, m_Intensity: 0.45}
)";

constexpr std::string_view kBrokenText = R"(Shader "Broken" {
    SubShader {
        Pass { Blend One }
    }
})";

/// The built-in one, with a colour and an alpha for each corner.
Mesh* MakeCube() {
    Mesh* const cube = Mesh::Create();
    cube->CopyTransformed(*GetBuiltinResource<Mesh>("Cube.fbx"), {});
    std::vector<ColorRGBAf> colors;
    for (const Vector3f& corner : cube->GetVertices())
        colors.push_back({1, 0.75f + corner.x / 2, 0.6f, 0.75f + corner.y / 2});
    cube->SetColors(colors);
    return cube;
}

/// Solid orange and nearly clear white.
Texture2D* MakeChequers() {
    return MakeBuiltinTexture(64, 64, TextureFormat::RGBA32, [](int x, int y) {
        return (x < 32) != (y < 32) ? ColorRGBA32{230, 140, 50, 255} : ColorRGBA32{240, 230, 205, 75};
    });
}

Texture2D* MakeSurroundings() {
    return MakeBuiltinTexture(64, 64, TextureFormat::RGBA32, [](int x, int y) {
        return ColorRGBA32{0, static_cast<uint8_t>(y * 3), static_cast<uint8_t>(x * 4), 255};
    });
}

using BuiltinShaders = PlayerFixture;

} // namespace

// Row by row in the order of the built-in resources. Those that draw nothing but depth leave their place empty.
TEST_F(BuiltinShaders, DrawACubeEachAndABrokenOneIsMagenta) {
    StartPlayer(kStage);
    std::vector<Shader*> shaders;
    for (const BuiltinResource& resource : ListBuiltinResources())
        if (resource.className == "Shader") shaders.push_back(GetBuiltinResource<Shader>(resource.name));

    testing::internal::CaptureStdout();
    EXPECT_FALSE(shaders.emplace_back(CreateObject<Shader>())->SetScript(kBrokenText));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Unsupported: Broken\n    line 3: Parse error: syntax error\n");
    ASSERT_LE(shaders.size(), kColumns * kColumns);

    Mesh* const cube = MakeCube();
    Texture2D *const chequers = MakeChequers(), *const surroundings = MakeSurroundings();
    chequers->SetWrapMode(kWrapClamp);
    for (int i = 0; i < std::ssize(shaders); ++i) {
        Material* const material = Material::CreateMaterial(*shaders[i]);
        for (const auto& [name, environment] : shaders[i]->GetIntShader().defaults.textures)
            material->SetTexture(name, environment.texGen == kTexGenDisabled ? chequers : surroundings);
        const Vector3f place = {2.0f * (i % kColumns), -2.0f * (i / kColumns), 0};
        AddThing(cube, material, place, Vector3f::kOne * 1.1f)
            .GetComponent<Transform>()
            ->SetEulerAngles({-22, 35, -15});
    }
    RunFrames();
    Image picture = ReadPicture(kPictureSide, kPictureSide);
    picture.ReformatImage(kPictureSide, kPictureSide, TextureFormat::RGB24);
    ExpectPicture(picture, "Tests/Runtime/Shaders/BuiltinShaders.png");
}
