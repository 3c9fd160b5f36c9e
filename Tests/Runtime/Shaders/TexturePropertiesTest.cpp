#include "Runtime/Shaders/ProceduralMaterial.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

class TextureProperties : public RenderFixture {};

} // namespace

TEST_F(TextureProperties, BringTheirPlacementAndSizeAlong) {
    StartLevel();
    Material& material =
        *MakeMaterial("Pass { SetTexture [_MainTex] { constantColor [_MainTex_ST] combine constant } }");
    AddThing(MakeSquare(), &material, kAhead);
    material.SetMainTexScale({1, 0.5f});
    material.SetMainTexOffset({0.2f, 0});
    RunFrames();
    EXPECT_THAT(GetMiddlePixel(), Shows(0xFF8033));

    EXPECT_EQ(material.GetColor("_MainTex_TexelSize"), (ColorRGBAf{1, 1, 1, 1}));
    material.SetMainTex(Texture2D::Create(8, 2));
    EXPECT_EQ(material.GetColor("_MainTex_TexelSize"), (ColorRGBAf{0.125f, 0.5f, 8, 2}));
    EXPECT_TRUE(material.HasProperty("_MainTex_ST"));
    EXPECT_FALSE(material.HasProperty("_Color_ST"));
    EXPECT_EQ(Lumora::PropertySheet().LookUpVector("white_TexelSize").x, 0.25f);
}

TEST_F(TextureProperties, ProceduralOnesShowTheirBakedPixels) {
    const struct {
        std::string width;
        bool isShown;
        size_t reports;
    } cases[] = {{"1", true, 0}, {"0", false, 0}, {"2", false, 1}};
    for (const auto& [width, isShown, reports] : cases) {
        const ReportedMessages reported;
        StartLevel(R"(
  - Thing: {components: [MeshRenderer: {m_Materials: [Materials/Rust]}]}
--- # Materials/Rust
ProceduralMaterial:
  m_Shader: Builtin/Shaders/Internal-BlitCopy
  m_Textures: [Textures/Rust]
  m_SavedProperties: {m_TexEnvs: {_MainTex: {m_Texture: Textures/Rust}}}
--- # Textures/Rust
ProceduralTexture:
  m_SubstanceMaterial: Materials/Rust
  m_BakedData: /4AA
  m_BakedParameters: {height: 1, mipLevels: 1, textureFormat: RGB24, width: )" +
                   width + "}");
        AddThing(MakeSquare(), Find<Renderer>("Thing").GetSharedMaterial(), kAhead);
        RunFrames();
        EXPECT_EQ(testing::Value(GetMiddlePixel(), Shows(0xFF8000)), isShown) << width;
        EXPECT_EQ(reported.messages.size(), reports) << width;
    }
}
