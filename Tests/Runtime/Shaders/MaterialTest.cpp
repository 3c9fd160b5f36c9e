#include "Runtime/GfxDevice/GL.h"
#include "Runtime/Graphics/RenderBufferManager.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Shaders/GrabPass.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Shaders/ShaderAssets.h"

using testing::ElementsAre;

namespace {

const char* const kProperties = R"(
    Properties { _Color ("", Color) = (1,0,0,1) _Shine ("", Float) = 2 _MainTex ("", 2D) = "white" {} }
    SubShader { Tags { Queue = Transparent } Pass { Color [_Color] } }
    Dependency "BillboardShader" = "Flat")";

/// Fills the whole window through the first pass of a material, and reads the colour in the middle.
uint32_t DrawWindow(Material& material) {
    GfxDevice& device = GetGfxDevice();
    device.SetViewport({0, 0, 512, 512});
    for (int pass = 0; pass < material.GetPassCount(); ++pass) {
        if (!material.SetPass(pass)) continue;
        device.ImmediateBegin(kImmediateQuads);
        for (const auto& [x, y] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
            device.ImmediateVertex(static_cast<float>(x), static_cast<float>(y), 0);
        device.ImmediateEnd();
    }
    return ReadPixel(256, 256);
}

} // namespace

TEST_F(ShaderAssets, GiveAMaterialItsPropertiesAndItsQueue) {
    Material& material = *Material::CreateMaterial(*Add("Painted", kProperties));
    EXPECT_EQ(material.GetName(), "Painted");
    EXPECT_EQ(material.GetRenderQueue(), 3000);
    EXPECT_EQ(*material.GetShaderDependency("BillboardShader"), "Flat");
    EXPECT_EQ(material.GetFloat(FastPropertyName("_Shine")), 2);

    GetGfxDevice().Clear(kClearAllBuffers, {});
    EXPECT_EQ(DrawWindow(material), 0xFF0000FFu);
    material.SetColor({0, 1, 0, 1});
    material.SetColorComponent("_Color", 2, 1);
    EXPECT_EQ(DrawWindow(material), 0x00FFFFFFu);
    EXPECT_EQ(DrawWindow(*Material::CreateCopy(material)), 0x00FFFFFFu);

    material.SetShader(nullptr);
    EXPECT_EQ(material.GetRenderQueue(), 2000);
    EXPECT_EQ(material.GetShaderDependency("BillboardShader"), nullptr);
    EXPECT_EQ(DrawWindow(material), 0xFF00FFFFu);
}

TEST_F(ShaderAssets, KeepWhatScriptsGiveAMaterialForTheirProperties) {
    Shader* const shader = Add("Painted", kProperties);
    Texture2D* const texture = Texture2D::Create(2, 2);
    const FastPropertyName shine("_Shine"), mainTex("_MainTex"), color("_Color"), other("_Other");

    NuvakPropertySheet saved;
    saved.m_Floats = {{shine, 5}, {other, 6}};
    auto& material = *CreateObject<Material>();
    ReadObject(material, std::string("Stored"), PPtr<Shader>(shader), saved);
    material.Awake(kAwakeLoaded);

    EXPECT_EQ(material.GetFloat(shine), 5);
    EXPECT_FALSE(material.HasProperty(other)) << "the shader doesn't know it";
    material.SetColor(color, {0, 0, 1, 1});
    material.SetFloat(shine, 7);
    material.SetFloat(other, 8);
    material.SetTexture(mainTex, texture);
    material.SetTextureScale(mainTex, {3, 1});
    material.SetColor("_MainTex_ST", {9, 9, 9, 9});
    material.SetTextureOffset(mainTex, {0.5f, 0});
    EXPECT_EQ(material.GetColor("_MainTex_ST"), (ColorRGBAf{3, 1, 0.5f, 0})) << "the last word counts";

    material.Awake(kAwakeCreated);
    EXPECT_EQ(material.GetColor(color).b, 1);
    EXPECT_EQ(material.GetFloat(shine), 7);
    EXPECT_FALSE(material.HasProperty(other));
    EXPECT_EQ(material.GetTexture(mainTex), texture);
    EXPECT_EQ(Material::CreateCopy(material)->GetTexture(mainTex), texture);
    Object::DeleteObject(texture);
    EXPECT_EQ(material.GetTexture(mainTex), nullptr);
}

TEST_F(ShaderAssets, GiveEachRendererItsOwnMaterialOnce) {
    Material& material = *Material::CreateMaterial(*Add("Painted", kProperties));
    material.SetFloat(FastPropertyName("_Other"), 3);
    Material* const instance = material.InstantiateForRenderer(20);
    EXPECT_EQ(instance->GetName(), "Painted (Instance)");
    EXPECT_EQ(instance->GetFloat(FastPropertyName("_Other")), 3);
    EXPECT_EQ(instance->InstantiateForRenderer(20), instance);
    EXPECT_NE(instance->InstantiateForRenderer(22), instance);

    const ReportedMessages reported;
    instance->CopyPropertiesFromMaterial(nullptr);
    EXPECT_THAT(reported.messages, ElementsAre(testing::HasSubstr("Trying to copy properties from null material.")));
}

TEST_F(ShaderAssets, CombineTheirTexturesAsTheirTextsSay) {
    struct Case {
        const char* combiner;
        uint32_t color;
    };
    for (const auto& [combiner, color] : {
             Case{"texture", 0x80808080}, // that of a property without a texture
             Case{"constant * primary Double", 0xCC660066},
             Case{"constant + primary", 0xFFFF33FF},
             Case{"constant - primary, One - primary", 0x990000CC},
             Case{"constant lerp(primary) primary, constant", 0x85D629FF},
             Case{"constant alpha - primary", 0x9900CCCC},
             Case{"constant dot3 constant", 0xFFFFFFFF},
         }) {
        const std::string stage = std::string("constantColor (1, 0.2, 0, 1) combine ") + combiner;
        Shader* const shader =
            Add(combiner, "SubShader { Pass { Color (0.4, 1, 0.2, 0.2) SetTexture [_None] {" + stage + "}}}");
        GetGfxDevice().Clear(kClearAllBuffers, {});
        EXPECT_EQ(DrawWindow(*Material::CreateMaterial(*shader)), color) << combiner;
        EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR)) << combiner;
    }
}

TEST_F(ShaderAssets, SeeWhatIsOnTheScreenThroughAGrabPass) {
    Material& negative = *Material::CreateMaterial(*Add("Negative", R"(SubShader {
        GrabPass { "_Screen" }
        Pass { ZTest Always SetTexture [_Screen] { combine One - texture } }
    })"));
    GetGfxDevice().Clear(kClearAllBuffers, {1, 0.2f, 0, 1});
    EXPECT_EQ(DrawWindow(negative), 0x00CCFF00u);
    GetGfxDevice().Clear(kClearAllBuffers, {0, 0, 0, 0});
    EXPECT_EQ(DrawWindow(negative), 0x00CCFF00u) << "a named copy serves the whole camera";
    Lumora::ReleaseGrabTextures();
    EXPECT_EQ(DrawWindow(negative), 0xFF3300FFu);
    Lumora::ReleaseGrabTextures();
    GetRenderBufferManager().Cleanup();
}
