#include "Runtime/Shaders/IntShader.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Tests/OffscreenWindow.h"

#include <gmock/gmock.h>

#include <map>
#include <string>
#include <vector>

using namespace Lumora;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Builds shaders on the device; they find each other by name.
class ShaderBuilding : public testing::Test {
protected:
    ShaderBuilding() { InitializeGfxDevice(); }

    /// Keeps the shader for others to refer to, in place of the last one of that name. Null when nothing of it runs.
    const IntShader* Build(const std::string& name, const std::string& items) {
        ParserShader parsed;
        ShaderErrors errors;
        EXPECT_TRUE(ParseShaderText("Shader \"" + name + "\" {" + items + "}", parsed, errors)) << items;
        m_Shaders.erase(name);
        const auto find = [this](const std::string& other) {
            const auto shader = m_Shaders.find(other);
            return shader != m_Shaders.end() ? shader->second.get() : nullptr;
        };
        auto shader = BuildShader(parsed, find, errors);
        m_Messages.clear();
        for (const ShaderError& error : errors.Entries()) m_Messages.push_back(error.message);
        return (m_Shaders[name] = std::move(shader)).get();
    }

    OffscreenWindow m_Window;
    std::map<std::string, std::unique_ptr<IntShader>> m_Shaders;
    std::vector<std::string> m_Messages;
};

} // namespace

TEST_F(ShaderBuilding, PicksTheFirstSubShaderThatFitsTheObject) {
    const std::string always = "SubShader { Pass {} }", lit = "SubShader { Pass { Lighting On } }";
    const std::string lightmapped = "SubShader { Pass { Tags { LightMode = VertexLM } } }";
    const std::string forward = "SubShader { Pass { Tags { LightMode = ForwardBase } } Pass {} }";
    const struct {
        std::string subShaders;
        int plain, lightmapped;
    } cases[] = {
        {always, 0, 0},    {forward + lit, 1, 1}, {lightmapped + always, 1, 0}, {lit + lightmapped, 0, 1},
        {forward, -1, -1},
    };
    for (const auto& expected : cases) {
        const IntShader* const shader = Build("S", expected.subShaders);
        EXPECT_EQ(shader->GetActiveSubShader(false), expected.plain) << expected.subShaders;
        EXPECT_EQ(shader->GetActiveSubShader(true), expected.lightmapped) << expected.subShaders;
    }
}

TEST_F(ShaderBuilding, FallsBackFromPassesThatTheDeviceCantRun) {
    std::string nineTextures;
    for (int i = 0; i < 30; ++i) nineTextures += "SetTexture [_A] {} ";
    const std::pair<std::string, const char*> passes[] = {
        {"Program \"fp\" {}", "GPU programs can't run on this device"},
        {"Blend SrcColor One", "'Blend' can't begin with SrcColor or OneMinusSrcColor"},
        {"Blend One DstColor", "'Blend' can't end with DstColor or OneMinusDstColor"},
        {"Blend One One, One Zero", "'Blend' can't have other factors for alpha"},
        {"SetTexture [_Cube] {}", "'_Cube' can't be a cube or a volume"},
        {"SetTexture [_A] { combine texture * previous + primary }", "'combine' can't both multiply and add"},
        {nineTextures, "A pass can't have more than 8 textures"},
    };
    const std::string properties = "Properties { _Cube (\"\", Cube) = \"\" {} }";
    Build("Plain", "SubShader { Pass { Name \"Plain\" } }");
    for (const auto& [pass, reason] : passes) {
        const std::string subShader = properties + "SubShader { Pass {} Pass { " + pass + " } }";
        EXPECT_FALSE(Build("Alone", subShader)) << pass;
        EXPECT_THAT(m_Messages, ElementsAre("No subshaders can run on this graphics card", reason));

        const IntShader* const shader = Build("S", subShader + "Fallback \"Plain\"");
        ASSERT_EQ(shader->subShaders.size(), 1u) << pass;
        EXPECT_EQ(shader->subShaders[0].passes[0]->GetName(), "PLAIN");
        EXPECT_THAT(m_Messages, ElementsAre(reason));

        Build("S", subShader + "SubShader { Pass {} }");
        EXPECT_THAT(m_Messages, IsEmpty()) << "a plainer subshader is there for this";
    }
}

TEST_F(ShaderBuilding, KeepsShadowPassesThatItCantRunOutOfReach) {
    const IntShader* const shader = Build("S", R"(SubShader {
        Pass { Name "Shadow" Tags { LightMode = ShadowCaster } Program "vp" {} }
        Pass { Name "Encoded" Tags { LightMode = VertexLMRGBM } SetTexture [_A] { combine texture * texture + texture } }
        Pass { Name "Shown" }
    })");
    const SubShader& subShader = shader->subShaders.at(0);
    ASSERT_EQ(subShader.passes.size(), 2u);
    ASSERT_EQ(subShader.UsablePasses().size(), 1u);
    EXPECT_EQ(subShader.UsablePasses()[0]->GetName(), "SHOWN");

    EXPECT_EQ(Build("User", "SubShader { UsePass \"S/SHADOW\" Pass {} }")->subShaders[0].passes.size(), 2u);
}

TEST_F(ShaderBuilding, BorrowsPassesByTheirNamesInUpperCase) {
    Build("Some/Shader", "SubShader { Pass { Name \"Base\" } Pass { Name \"Other\" } Pass { Name \"base\" } }");
    const std::string spare = "SubShader { Pass { Name \"Spare\" } }";
    EXPECT_EQ(Build("S", "SubShader { UsePass \"Some/Shader/BASE\" }" + spare)->subShaders[0].passes.size(), 2u);
    EXPECT_THAT(m_Messages, IsEmpty());
    for (const char* reference : {"Some/Shader/Base", "Missing/BASE", "/BASE", "BASE", "S/SPARE"}) {
        const IntShader* const shader =
            Build("S", "SubShader { Pass {} UsePass \"" + std::string(reference) + "\" }" + spare);
        ASSERT_EQ(shader->subShaders.size(), 1u) << reference;
        EXPECT_EQ(shader->subShaders[0].passes[0]->GetName(), "SPARE") << reference;
    }
}

TEST_F(ShaderBuilding, ReadsWhatTheShaderSaysOfItself) {
    const IntShader* const shader = Build("S", R"(
        SubShader { Tags { "Queue" = "AlphaTest" "IgnoreProjector" = "TRUE" } Pass {} }
        Fallback "S" Dependency "Far" = "Flat" Dependency "Far" = "Other")");
    EXPECT_EQ(shader->renderQueue, 2450);
    EXPECT_TRUE(shader->ignoreProjector);
    EXPECT_EQ(*shader->GetDependency("Far"), "Flat");
    EXPECT_EQ(shader->GetDependency("far"), nullptr);
    EXPECT_THAT(m_Messages, ElementsAre("can't fallback to the same shader name 'S'"));
}

TEST_F(ShaderBuilding, AsksForTheVertexChannelsThatAPassNeeds) {
    const auto channelsOf = [&](const std::string& pass) {
        const IntShader* const shader = Build("S", R"(Properties { _Mirror ("", 2D) = "" { TexGen SphereMap } }
            SubShader { Pass { )" + pass + "} }");
        return *shader->subShaders[0].passes[0]->ApplyPass(shader->defaults);
    };
    VertexChannelBindings expected;
    expected.Bind(kChannelVertex, kInputVertex);
    expected.Bind(kChannelNormal, kInputNormal);
    EXPECT_EQ(channelsOf("Lighting On SetTexture [_Mirror] {}"), expected);
    expected.Bind(kChannelColor, kInputColor);
    expected.Bind(kChannelTexCoord0, kInputTexCoord0 + 1);
    EXPECT_EQ(channelsOf("Lighting On ColorMaterial AmbientAndDiffuse SetTexture [_Mirror] {} SetTexture [_A] {}"),
              expected);

    VertexChannelBindings spread;
    spread.Bind(kChannelVertex, kInputVertex);
    spread.Bind(kChannelTexCoord1, kInputTexCoord0);
    spread.Bind(kChannelTexCoord1, kInputTexCoord0 + 1);
    EXPECT_EQ(channelsOf(R"(BindChannels { Bind "Vertex", Vertex Bind "TexCoord1", TexCoord }
                            SetTexture [_A] {} SetTexture [_B] {})"),
              spread);
}

TEST(RenderQueue, IsANameAndAnOffset) {
    const std::pair<const char*, std::optional<int>> cases[] = {
        {"overlay", 4000},
        {"Geometry+1", 2001},
        {"Transparent-100", 2900},
        {"Background-2000", 0},
        {"Overlay+99999999999", 32767},
        {"Geometry+", {}},
        {"GeometryFirst", {}},
        {"2000", {}},
    };
    for (const auto& [text, number] : cases) EXPECT_EQ(ParseRenderQueue(text), number) << text;
}

TEST_F(ShaderBuilding, SaysOnceWhatIsWrongWithTheTextOfAProgram) {
    const auto build = [&](const std::string& text) {
        EXPECT_TRUE(Build("S", "SubShader { Pass { Program \"vp\" { SubProgram { \"" + text +
                                   "\" } } } } SubShader { Pass {} }"));
        return m_Messages;
    };
    EXPECT_THAT(build("!!GLES void main"), IsEmpty());
    EXPECT_THAT(build(""), ElementsAre("Empty program string"));
    EXPECT_THAT(build("some plain words"), ElementsAre("Unrecognized program string: some plain ..."));
    EXPECT_THAT(build("some plain words"), IsEmpty());
}
