#include "Tests/Runtime/Shaders/ShaderAssets.h"

static const std::string& FirstPassOf(Shader& shader) {
    return shader.GetIntShader().subShaders[0].passes[0]->GetName();
}

TEST_F(ShaderAssets, FallBackToShadersThatNobodyHasReadYet) {
    Shader* const shader = Add("First", "Fallback \"Second\"");
    Add("Second", "SubShader { Pass { Name \"Found\" } }");
    shader->Awake(kAwakeLoaded);
    EXPECT_EQ(shader->GetName(), "First");
    EXPECT_TRUE(shader->IsSupported());
    EXPECT_EQ(FirstPassOf(*shader), "FOUND");
}

TEST_F(ShaderAssets, EndWhereTheyFallBackInACircle) {
    Shader* const a = Add("A", "SubShader { Pass { Name \"A\" } } Fallback \"B\"");
    Shader* const b = Add("B", "Fallback \"A\"");
    a->Awake(kAwakeLoaded);
    EXPECT_EQ(FirstPassOf(*a), "A");
    EXPECT_FALSE(b->IsSupported());
    EXPECT_TRUE(b->SetScript("Shader \"B\" { Fallback \"A\" }"));
    EXPECT_EQ(FirstPassOf(*b), "A");
}

TEST_F(ShaderAssets, DrawMagentaWithATextThatDoesntParse) {
    Shader* const shader = Add("Broken", "SubShader { Pass { Blend } }");
    testing::internal::CaptureStdout();
    shader->Awake(kAwakeLoaded);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Unsupported: Broken\n    line 1: Parse error: syntax error\n");
    EXPECT_FALSE(shader->IsSupported());

    const Lumora::Pass& pass = *shader->GetIntShader().subShaders[0].passes[0];
    GfxDevice& device = GetGfxDevice();
    device.SetViewport({0, 0, 64, 64});
    device.Clear(kClearAllBuffers, {});
    const VertexChannelBindings* const channels = pass.ApplyPass(Lumora::PropertySheet());
    ASSERT_TRUE(channels);
    device.ImmediateBegin(kImmediateQuads);
    for (const auto& [x, y] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
        device.ImmediateVertex(static_cast<float>(x), static_cast<float>(y), 0);
    device.ImmediateEnd();
    EXPECT_EQ(ReadPixel(32, 32), 0xFF00FFFFu);
}

TEST_F(ShaderAssets, AreFoundByNameAndByTheirOldNames) {
    Shader* const hidden = Add("Twice", "");
    Shader* const shown = Add("Twice", "");
    Shader* const transparent = Add("Transparent/Diffuse", "");
    hidden->SetHideFlags(kHideAndDontSave);
    ScriptMapper& mapper = *GetManager<ScriptMapper>();
    EXPECT_EQ(mapper.FindShader("Twice"), shown);
    EXPECT_EQ(mapper.FindShader("Alpha/Diffuse"), transparent);
    EXPECT_EQ(mapper.FindShader("Missing"), nullptr);
    Object::DeleteObject(shown);
    EXPECT_EQ(mapper.FindShader("Twice"), hidden);
}

TEST(TextAsset, LosesBytesThatNoTextHas) {
    TextAsset asset;
    asset.SetScript("Gr\xC3\xBC\xC3\x9F"
                    "e");
    EXPECT_EQ(asset.GetScript(), "Gr\xC3\xBC\xC3\x9F"
                                 "e");
    asset.SetScript("Gr\xFC\xDF"
                    "e");
    EXPECT_EQ(asset.GetScript(), "Gre");
}
