#include "Runtime/Shaders/ShaderParser.h"

#include <gmock/gmock.h>

#include <random>
#include <string>
#include <string_view>
#include <vector>

using namespace Nuvak;

using namespace Lumora;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// A parsed text with what was found wrong in it, as "line: message".
struct Parsed {
    explicit Parsed(std::string_view text) {
        ShaderErrors found;
        complete = ParseShaderText(text, shader, found);
        for (const ShaderError& error : found.Entries())
            errors.push_back(std::to_string(error.line) + ": " + error.message);
    }

    bool complete = false;
    ParserShader shader;
    std::vector<std::string> errors;
};

/// The passes of a shader that has one subshader with this text.
std::vector<ParserPass> ParsePasses(const std::string& subShader) {
    const Parsed parsed("Shader \"S\" { SubShader {" + subShader + "} }");
    EXPECT_THAT(parsed.errors, IsEmpty()) << subShader;
    std::vector<ParserPass> passes;
    if (parsed.complete)
        for (const auto& pass : parsed.shader.subShaders.at(0).passes) passes.push_back(std::get<ParserPass>(pass));
    return passes;
}

ParserPass ParsePass(const std::string& pass) { return ParsePasses("Pass {" + pass + "}").at(0); }

float ValueOf(const FloatRef& number) { return number.property.IsSet() ? -1 : number.value; }

} // namespace

TEST(ShaderParser, ReadsPropertiesWithTheirFirstValues) {
    const Parsed parsed(R"(shader "S" { PROPERTIES {
        _Color ("Colour", Color) = (1, .5, 0.25)
        _Shine ("Shine", Range(0.1, 1)) = -.5
        _Wind ("Wind", Float) = (1,2,3,4)
        _Map ("Map", Cube) = "bump" { TexGen CubeReflect Matrix [_Turn] }
        _Scale ("Scale", Vector) = (5., 6, 7, 8)
    } })");
    ASSERT_THAT(parsed.errors, IsEmpty());
    const auto& properties = parsed.shader.properties;
    ASSERT_EQ(properties.size(), 5u);
    EXPECT_EQ(properties[0].value, (Vector4f{1, 0.5f, 0.25f, 1}));
    EXPECT_EQ(properties[1].kind, ParserProperty::kFloat);
    EXPECT_EQ(properties[1].value.x, -0.5f);
    EXPECT_EQ(properties[2].kind, ParserProperty::kVector);
    EXPECT_EQ(properties[3].dimension, kTextureDimensionCube);
    EXPECT_EQ(properties[3].defaultTexture, FastPropertyName("bump"));
    EXPECT_EQ(properties[3].texGen, kTexGenCubeReflect);
    EXPECT_EQ(properties[3].matrix, FastPropertyName("_Turn"));
    EXPECT_EQ(properties[4].value.x, 5);
}

TEST(ShaderParser, StateHoldsFromItsStatementToTheEndOfItsBlock) {
    const Parsed parsed(R"(Shader "S" {
        Category { Lighting On
            SubShader { Cull Off  Pass { ColorMask RGB }  ZWrite Off  Pass { Lighting False } }
            SubShader { Pass {} }
        }
        SubShader { Pass {} }
    })");
    ASSERT_THAT(parsed.errors, IsEmpty());
    const auto pass = [&](int subShader, int index) -> const PassState& {
        return std::get<ParserPass>(parsed.shader.subShaders.at(subShader).passes.at(index)).state;
    };
    EXPECT_TRUE(pass(0, 0).lighting);
    EXPECT_TRUE(pass(0, 0).depth.write);
    EXPECT_EQ(pass(0, 0).blend.writeMask, kWriteRed | kWriteGreen | kWriteBlue);
    EXPECT_FALSE(pass(0, 1).lighting);
    EXPECT_FALSE(pass(0, 1).depth.write);
    EXPECT_EQ(pass(0, 1).raster.cullMode, kCullOff);
    EXPECT_EQ(pass(0, 1).blend.writeMask, kWriteAll);
    EXPECT_TRUE(pass(1, 0).lighting);
    EXPECT_EQ(pass(1, 0).raster.cullMode, kCullBack);
    EXPECT_FALSE(pass(2, 0).lighting);
}

TEST(ShaderParser, ReadsEveryStateStatement) {
    const PassState state = ParsePass(R"(
        LOD 200.9  Name "Base"  Offset -1.5, 2.9
        AlphaTest Greater [_Cutoff]  AlphaToMask On  ZTest GEqual
        Blend SrcAlpha OneMinusSrcAlpha, One Zero  ColorMask 0
        Color (1, [_Green], 0)  ColorMaterial = AmbientAndDiffuse  SeparateSpecular On
        Material { Diffuse [_Color] Shininess 0.7 Emission (0,0,0,0) }
        Fog { Mode Exp2 Density 0.5 Range 1, [_End] Color (0,0,0,0) }
        BindChannels { Bind "vertex", Vertex Bind "TexCoord1", TexCoord0 Bind "Color", Color }
    )")
                                .state;
    EXPECT_EQ(state.name, "BASE");
    EXPECT_EQ(state.raster.slopeScaledDepthBias, -1.5f);
    EXPECT_EQ(state.raster.depthBias, 2);
    EXPECT_EQ(state.blend, (BlendStateDesc{kBlendSourceAlpha, kBlendOneMinusSourceAlpha, kBlendOne, kBlendZero, 0,
                                           kCompareGreater, true}));
    EXPECT_EQ(state.alphaReference.property, FastPropertyName("_Cutoff"));
    EXPECT_EQ(state.depth.function, kCompareGreaterEqual);
    EXPECT_EQ(ValueOf(state.color.components[0]), 1);
    EXPECT_EQ(state.color.components[1].property, FastPropertyName("_Green"));
    EXPECT_EQ(ValueOf(state.color.components[3]), 1);
    EXPECT_EQ(state.colorMaterial, kColorMaterialAmbientAndDiffuse);
    EXPECT_EQ(state.diffuse.property, FastPropertyName("_Color"));
    EXPECT_EQ(ValueOf(state.shininess), 0.7f);
    EXPECT_EQ(state.fogMode, kFogExponentialSquared);
    EXPECT_EQ(ValueOf(state.fogStart), 1);
    EXPECT_EQ(state.fogEnd.property, FastPropertyName("_End"));
    EXPECT_EQ(state.channels.GetChannel(kInputTexCoord0), kChannelTexCoord1);
}

TEST(ShaderParser, FirstValueOfATagWinsButForTheSameBlock) {
    const Parsed parsed(R"(Shader "S" { SubShader {
        Tags { "Queue" = "Geometry" "QUEUE" = "Transparent" }
        Pass { Tags { Queue = Overlay LightMode = Vertex } }
    } })");
    const ParserSubShader& subShader = parsed.shader.subShaders.at(0);
    const ShaderTags& passTags = std::get<ParserPass>(subShader.passes.at(0)).state.tags;
    EXPECT_TRUE(subShader.tags.Has("queue", "transparent"));
    EXPECT_EQ(subShader.tags.Find("LightMode"), nullptr);
    EXPECT_TRUE(passTags.Has("Queue", "Transparent"));
    EXPECT_TRUE(passTags.Has("LightMode", "Vertex"));
}

TEST(ShaderParser, CombinesTextures) {
    const auto word = [](int operation, int sourceA, int sourceB, int scale = 1) {
        return CombinerWord{static_cast<uint8_t>(sourceB), static_cast<uint8_t>(operation),
                            static_cast<uint8_t>(sourceA), static_cast<uint8_t>(scale)};
    };
    constexpr int kPreviousAlpha = kSourcePrevious | kSourceAlpha;
    constexpr int kTextureAlpha = kSourceTexture | kSourceAlpha;
    constexpr int kPrimaryAlpha = kSourcePrimary | kSourceAlpha;
    const struct {
        const char* text;
        CombinerWord color;
        CombinerWord alpha;
    } cases[] = {
        {"texture * primary Double, texture", word(kCombineModulate, kSourceTexture, kSourcePrimary, 2),
         word(kCombineReplace, kTextureAlpha, kPreviousAlpha)},
        {"texture + - previous Quad, One - texture alpha - primary",
         word(kCombineAddSigned, kSourceTexture, kSourcePrevious, 4),
         word(kCombineSubtract, kSourceOneMinus | kTextureAlpha, kPrimaryAlpha)},
        {"texture lerp(texture alpha) previous, texture * constant + - primary",
         word(0x80 + kTextureAlpha, kSourceTexture, kSourcePrevious),
         word(0xC0 + kSourceConstant, kTextureAlpha, kPrimaryAlpha)},
        {"texture dot3 constant, texture", word(kCombineDot3, kSourceTexture, kSourceConstant),
         word(kCombineReplace, kTextureAlpha, kPreviousAlpha)},
    };
    for (const auto& [text, color, alpha] : cases) {
        const PassStage stage = ParsePass("SetTexture [_A] { combine " + std::string(text) + " }").stages.at(0);
        EXPECT_EQ(stage.color, color) << text;
        EXPECT_EQ(stage.alpha, alpha) << text;
    }

    const ParserPass pass = ParsePass("SetTexture [_A] SetTexture [_B] { constantColor (1,0,1,1) Matrix [_M] }");
    EXPECT_EQ(pass.stages.at(0).color, TextureStage().color);
    EXPECT_EQ(ValueOf(pass.stages.at(1).constantColor->components[2]), 1);
    EXPECT_EQ(pass.stages.at(1).matrix, FastPropertyName("_M"));
}

TEST(ShaderParser, NamesTheLineOfAnError) {
    const struct {
        const char* text;
        const char* error;
    } cases[] = {
        {"", "1: Parse error: syntax error"},
        {"Shader \"S\" {\n SubShader {\n Pass { Blend } } }", "3: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass {} \n Cull Off\n } }", "3: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass {} }\r\n Properties {} }", "2: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass { SetTexture [_A] {}\n\r Cull Off } } }", "2: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass { ZTest On } } }", "1: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass { ColorMask Off } } }", "1: Parse error: syntax error"},
        {"Shader \"S\" { SubShader { Pass { ColorMaterial\nOff } } }", "1: Parse error: syntax error"},
        {"/* one \n /* two */ \n still * one\n */ Shader S", "4: Parse error: syntax error"},
        {"#warning beware\n Shader \"a\nb\" ?", "1: beware"},
        {"#LINE 40\r\nShader {}", "40: Parse error: syntax error"},
        {"Shader \"S\" {} /* open \n", "2: Parse error: Block comment not closed (EOF in comment)"},
        {"Shader \"S\" {}\n#error", "2: Parse error: #error not terminated"},
        {"Shader \"S\" {}\n#line 4", "2: Parse error: EOF in #LINE directive"},
        {"Shader \"S\" { SubShader { Pass { BindChannels { Bind \"Tangent\", Normal } } } }",
         "0: Invalid channel binding (5 to 3)"},
        {"Shader \"S\" { SubShader { Pass { Program \"vp\" {}\n Program \"vp\" {} } } }",
         "2: Shader program of type 'vp' already exists"},
        {"Shader \"S\" { SubShader { Pass { Program \"gp\" {} } } }", "1: Shader program had errors"},
    };
    for (const auto& [text, error] : cases) EXPECT_THAT(Parsed(text).errors, testing::Contains(error)) << text;
}

TEST(ShaderParser, SurvivesDamagedTexts) {
    const std::string text = R"(/* All /* of */ it */ #warning Beware
        Shader "Damaged" { Properties { _A ("A", Range(0, 1)) = .5 _B ("B", Any) = "white" { TexGen SphereMap } }
        Category { Tags { "Queue" = "Overlay" } Fog { Mode Linear Range 0, [_A] } ColorMaterial Emission
            SubShader { LOD 2 GrabPass { "_Grab" } UsePass "Other/PASS" ZTest Less AlphaTest Less 0.3 ColorMask RG0
                Pass { Material { Ambient (1, [_A], 0) } BindChannels { Bind "Color", Attr3 Bind "Normal", TexCoord }
                    Program "vp" { SubProgram "gles" { "text" Bind "Vertex" Vertex Float 1 [_A] Keywords { "K" } } }
                    SetTexture [_B] { combine texture * One - previous alpha + - constant Quad, primary } } } }
        #LINE 70
        Fallback "Other", 1  Dependency "A" = "B" })";
    ASSERT_TRUE(Parsed(text).complete);

    // Words and signs that the language knows, characters that it doesn't, and nothing.
    const std::vector<std::string> patches = {
        "{",    "}",      "\"",    "/*",    "*/",     "Category {", "#LINE 99999999999",
        "-",    "(",      "[",     "\r",    "\n",     "\xFF",       std::string(1, '\0'),
        "Pass", "#error", "Blend", "1e999", "TexGen", "ColorMask",  ""};
    std::minstd_rand random;
    const auto below = [&](size_t limit) { return static_cast<size_t>(random() % limit); };
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = text;
        for (size_t patch = 0; patch <= below(4); ++patch)
            damaged.replace(below(damaged.size()), below(12), patches[below(patches.size())]);
        if (below(4) == 0) damaged.resize(below(damaged.size()));
        const Parsed parsed(damaged);
        EXPECT_TRUE(parsed.complete || !parsed.errors.empty()) << damaged;
    }

    std::string nested = "Shader \"Deep\" {";
    for (int i = 0; i < 100000; ++i) nested += "Category {";
    EXPECT_THAT(Parsed(nested).errors, ElementsAre("1: Parse error: memory exhausted"));
}
