// Lumora, the language of shaders:
//
//     Shader "Glow" {
//         Properties {                                // what materials set, with the first values
//             _Color ("Tint", Color) = (1, 1, 1, 1)
//             _MainTex ("Picture", 2D) = "white" {}
//         }
//         SubShader {                                 // of several, the first that the device can run draws
//             Tags { "Queue" = "Transparent" }
//             Pass {                                  // an object is drawn by one after the other
//                 Blend SrcAlpha One                  // ReadStatement has all that can be set
//                 SetTexture [_MainTex] {
//                     constantColor [_Color]
//                     combine texture * constant
//                 }
//             }
//         }
//         Fallback "VertexLit"                        // the name of a shader that helps out
//     }
//
// A recursive-descent parser: one function for each construct of the language, called where the construct may stand.
//
// State statements apply to everything after them inside their block. So each block works on its own copy of the state
// around it, and passes keep the state that they end with.

#include "Runtime/Shaders/ShaderParser.h"

#include "Runtime/Shaders/ShaderScanner.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"

#include <set>
#include <utility>

namespace Nuvak {

namespace Lumora {
namespace {

/// Thrown to leave the parser at once; the message already stands in the errors.
struct ParseStopped {};

/// The channel that a text names; -1 for none of them.
int FindVertexChannel(std::string_view name) {
    constexpr std::string_view kNames[] = {"Vertex", "Normal", "Color", "TexCoord", "TexCoord1", "Tangent"};
    for (int channel = 0; channel < kVertexChannelCount; ++channel)
        if (CompareNoCase(name, kNames[channel]) == 0) return channel;
    return -1;
}

class Parser {
public:
    Parser(const std::vector<Token>& tokens, ParserShader& shader, ShaderErrors& errors)
        : m_Next(tokens.data()), m_Shader(shader), m_Errors(errors) {}

    void ReadShader() {
        Expect(TokenKind::Shader);
        m_Shader.name = Expect(TokenKind::String).text;
        Expect('{');
        if (Accept(TokenKind::Properties)) ReadProperties();
        ReadItems({});
        Expect('}');
        Expect(TokenKind::End);
    }

private:
    // Tokens.

    const Token& Take() {
        m_Missed.clear();
        return *m_Next++;
    }
    // These two aren't inlined: their locals would take room on the stack for each category within a category.
    [[gnu::noinline]] bool Miss(TokenKind first, TokenKind last, char character = 0) {
        m_Missed.push_back({first, last, character});
        return false;
    }
    [[noreturn, gnu::noinline]] void StopAtSyntaxError() {
        std::set<std::string> possible;
        for (const auto& [first, last, character] : m_Missed)
            if (character)
                possible.insert({character});
            else
                possible.merge(ListWords(first, last));
        const std::string found(m_Next->text);
        Stop("syntax error", "Found " + (found.empty() ? "the end" : "'" + found + "'") + "." +
                                 SuggestName(found, {possible.begin(), possible.end()}));
    }
    bool Accept(TokenKind kind) {
        if (m_Next->kind == kind) return Take(), true;
        return Miss(kind, kind);
    }
    bool Accept(char character) {
        if (m_Next->kind == TokenKind::Character && m_Next->value == character) return Take(), true;
        return Miss(TokenKind::Character, TokenKind::Character, character);
    }
    int GetLine() const { return m_Next[-1].line; } // of what was read last
    const Token& Expect(TokenKind kind) {
        if (!Accept(kind)) StopAtSyntaxError();
        return m_Next[-1];
    }
    void Expect(char character) {
        if (!Accept(character)) StopAtSyntaxError();
    }
    [[noreturn]] void Stop(const char* message, std::string hint = {}) {
        m_Errors.AddError(std::string("Parse error: ") + message, m_Next->line, std::move(hint));
        throw ParseStopped();
    }

    // Values.

    template <class T> T ExpectValue(TokenKind kind) { return static_cast<T>(Expect(kind).value); }
    std::string ExpectString() { return std::string(Expect(TokenKind::String).text); }
    FastPropertyName ExpectPropertyName() { return FastPropertyName(Expect(TokenKind::BracketedName).text); }

    bool ReadSwitch() {
        if (Accept(TokenKind::On)) return true;
        Expect(TokenKind::Off);
        return false;
    }

    FloatRef ReadFloat() {
        if (m_Next->kind == TokenKind::BracketedName) return {.property = ExpectPropertyName()};
        return {.value = Expect(TokenKind::Number).number};
    }

    /// "(r, g, b)", "(r, g, b, a)" or a property.
    VectorRef ReadColor() {
        if (m_Next->kind == TokenKind::BracketedName) return {.property = ExpectPropertyName()};
        VectorRef color;
        Expect('(');
        color.components[0] = ReadFloat();
        Expect(',');
        color.components[1] = ReadFloat();
        Expect(',');
        color.components[2] = ReadFloat();
        if (Accept(',')) color.components[3] = ReadFloat();
        Expect(')');
        return color;
    }

    // Properties.

    void ReadProperties() {
        Expect('{');
        while (!Accept('}')) m_Shader.properties.push_back(ReadProperty());
    }

    /// `_MainTex ("Texture", 2D) = "white" {}`. The text in quotes is for people.
    ParserProperty ReadProperty() {
        ParserProperty property;
        property.name = FastPropertyName(Expect(TokenKind::Identifier).text);
        Expect('(');
        Expect(TokenKind::String);
        Expect(',');
        const TokenKind type = m_Next->kind;
        if (type == TokenKind::TextureDimension)
            property.dimension = ExpectValue<TextureDimension>(type);
        else
            ReadNumberType();
        Expect(')');
        Expect('=');
        if (type == TokenKind::TextureDimension)
            ReadTextureDefault(property);
        else
            ReadNumberDefault(type, property);
        return property;
    }

    void ReadNumberType() {
        if (Accept(TokenKind::Color) || Accept(TokenKind::Vector) || Accept(TokenKind::Float)) return;
        Expect(TokenKind::Range);
        Expect('(');
        Expect(TokenKind::Number);
        Expect(',');
        Expect(TokenKind::Number);
        Expect(')');
    }

    void ReadNumberDefault(TokenKind type, ParserProperty& property) {
        if (type == TokenKind::Range || (type == TokenKind::Float && m_Next->kind == TokenKind::Number)) {
            property.value.x = Expect(TokenKind::Number).number;
            return;
        }
        property.kind = ParserProperty::kVector;
        Expect('(');
        property.value.x = Expect(TokenKind::Number).number;
        Expect(',');
        property.value.y = Expect(TokenKind::Number).number;
        Expect(',');
        property.value.z = Expect(TokenKind::Number).number;
        property.value.w = Accept(',') ? Expect(TokenKind::Number).number : 1;
        Expect(')');
    }

    void ReadTextureDefault(ParserProperty& property) {
        property.kind = ParserProperty::kTexture;
        property.defaultTexture = FastPropertyName(Expect(TokenKind::String).text);
        if (!Accept('{')) return;
        while (!Accept('}')) {
            if (Accept(TokenKind::TexGen))
                property.texGen = ExpectValue<TexGenMode>(TokenKind::TexGenMode);
            else if (Accept(TokenKind::Matrix))
                property.matrix = ExpectPropertyName();
            else if (!Accept(TokenKind::LightmapMode)) // neither this nor the next one says anything new
                Expect(TokenKind::TextureDimension);
        }
    }

    // Items of a shader or category.

    void ReadItems(const PassState& state) {
        while (true) {
            if (Accept(TokenKind::Category))
                ReadCategory(state);
            else if (Accept(TokenKind::SubShader))
                ReadSubShader(state);
            else if (Accept(TokenKind::Fallback))
                ReadFallback();
            else if (Accept(TokenKind::Dependency))
                ReadDependency();
            else
                return;
        }
    }

    void ReadCategory(PassState state) {
        constexpr int kMaxCategoryDepth = 1000; // what the stack surely holds
        if (++m_CategoryDepth > kMaxCategoryDepth) Stop("memory exhausted");
        Expect('{');
        while (ReadStatement(state)) {
        }
        ReadItems(state);
        Expect('}');
        --m_CategoryDepth;
    }

    void ReadSubShader(PassState state) {
        ParserSubShader subShader;
        Expect('{');
        do {
            while (ReadStatement(state)) {
            }
            ReadPass(state, subShader);
        } while (!Accept('}'));
        subShader.tags = std::move(state.tags);
        m_Shader.subShaders.push_back(std::move(subShader));
    }

    /// `Fallback "Name"`, `Fallback "Name", 1` or `Fallback Off`. The number says nothing.
    void ReadFallback() {
        if (Accept(TokenKind::Off)) {
            m_Shader.fallbackOff = true;
            return;
        }
        m_Shader.fallback = ExpectString();
        if (Accept(',')) Expect(TokenKind::Number);
    }

    void ReadDependency() {
        ParserDependency& dependency = m_Shader.dependencies.emplace_back();
        dependency.name = ExpectString();
        Expect('=');
        dependency.shader = ExpectString();
    }

    // Passes.

    void ReadPass(const PassState& state, ParserSubShader& subShader) {
        if (Accept(TokenKind::UsePass))
            subShader.passes.emplace_back(ParserUsePass{GetLine(), ExpectString()});
        else if (Accept(TokenKind::GrabPass))
            subShader.passes.emplace_back(ReadGrabPass());
        else
            subShader.passes.emplace_back(ReadDrawPass(state));
    }

    ParserGrabPass ReadGrabPass() {
        ParserGrabPass pass;
        Expect('{');
        while (!Accept('}')) {
            if (Accept(TokenKind::Tags))
                pass.tags.AddMissingFrom(ReadTags());
            else if (Accept(TokenKind::Name))
                pass.name = ToUpperCopy(ExpectString());
            else
                pass.texture = FastPropertyName(Expect(TokenKind::String).text);
        }
        return pass;
    }

    ParserPass ReadDrawPass(const PassState& state) {
        Expect(TokenKind::Pass);
        ParserPass pass = {.line = GetLine(), .state = state, .stages = {}};
        Expect('{');
        m_HasVertexProgram = m_HasFragmentProgram = false;
        while (ReadStatement(pass.state)) {
        }
        while (Accept(TokenKind::SetTexture)) pass.stages.push_back(ReadStage());
        Expect('}');
        pass.hasPrograms = m_HasVertexProgram || m_HasFragmentProgram;
        pass.programTexts = std::exchange(m_ProgramTexts, {});
        return pass;
    }

    // State statements.

    /// False, and nothing read, when no state statement comes next.
    bool ReadStatement(PassState& state) {
        switch (Take().kind) {
        case TokenKind::AlphaTest: ReadAlphaTest(state); break;
        case TokenKind::AlphaToMask: state.blend.alphaToMask = ReadSwitch(); break;
        case TokenKind::BindChannels: state.channels.MergeFrom(ReadChannels()); break;
        case TokenKind::Blend:
            state.blendLine = GetLine();
            ReadBlend(state.blend);
            break;
        case TokenKind::Color: state.color = ReadColor(); break;
        case TokenKind::ColorMask: state.blend.writeMask = ExpectValue<uint8_t>(TokenKind::ColorWriteMask); break;
        case TokenKind::ColorMaterial:
            state.colorMaterial = ExpectValue<ColorMaterialMode>(TokenKind::ColorMaterialMode);
            break;
        case TokenKind::Cull:
            state.raster.cullMode = Accept(TokenKind::Off) ? kCullOff : ExpectValue<CullMode>(TokenKind::CullMode);
            break;
        case TokenKind::Fog: ReadFog(state); break;
        case TokenKind::Lighting: state.lighting = ReadSwitch(); break;
        case TokenKind::Lod: Expect(TokenKind::Number); break; // every subshader may be shown
        case TokenKind::Material: ReadMaterial(state); break;
        case TokenKind::Name: state.name = ToUpperCopy(ExpectString()); break;
        case TokenKind::Offset:
            state.raster.slopeScaledDepthBias = Expect(TokenKind::Number).number;
            Expect(',');
            state.raster.depthBias = Expect(TokenKind::Number).value;
            break;
        case TokenKind::Program: ReadProgram(); break;
        case TokenKind::SeparateSpecular: ReadSwitch(); break; // highlights are always part of the colour here
        case TokenKind::Tags: state.tags.AddMissingFrom(ReadTags()); break;
        case TokenKind::ZTest: state.depth.function = ReadComparison(); break;
        case TokenKind::ZWrite: state.depth.write = ReadSwitch(); break;
        default: --m_Next; return Miss(TokenKind::AlphaTest, TokenKind::ZWrite);
        }
        return true;
    }

    CompareFunction ReadComparison() {
        return Accept(TokenKind::Off) ? kCompareDisabled : ExpectValue<CompareFunction>(TokenKind::Comparison);
    }

    void ReadAlphaTest(PassState& state) {
        state.blend.alphaTest = ReadComparison();
        if (state.blend.alphaTest != kCompareDisabled) state.alphaReference = ReadFloat();
    }

    /// `Blend SrcAlpha One`, the same with a second pair for alpha, or `Blend Off`.
    void ReadBlend(BlendStateDesc& blend) {
        if (Accept(TokenKind::Off)) {
            blend.sourceColor = blend.sourceAlpha = kBlendOne;
            blend.destinationColor = blend.destinationAlpha = kBlendZero;
            return;
        }
        blend.sourceColor = blend.sourceAlpha = ExpectValue<BlendFactor>(TokenKind::BlendFactor);
        blend.destinationColor = blend.destinationAlpha = ExpectValue<BlendFactor>(TokenKind::BlendFactor);
        if (!Accept(',')) return;
        blend.sourceAlpha = ExpectValue<BlendFactor>(TokenKind::BlendFactor);
        blend.destinationAlpha = ExpectValue<BlendFactor>(TokenKind::BlendFactor);
    }

    /// `{ "Queue" = "Transparent" }`; the later of two equal names wins.
    ShaderTags ReadTags() {
        ShaderTags tags;
        Expect('{');
        while (!Accept('}')) {
            const TokenKind kind = m_Next->kind == TokenKind::Identifier ? TokenKind::Identifier : TokenKind::String;
            const std::string_view name = Expect(kind).text;
            Expect('=');
            tags.Set(name, Expect(kind).text);
        }
        return tags;
    }

    /// `{ Bind "TexCoord1", TexCoord0 }`: the mesh's second coordinates feed the first texture.
    VertexChannelBindings ReadChannels() {
        VertexChannelBindings channels;
        Expect('{');
        do {
            Expect(TokenKind::Bind);
            const int channel = FindVertexChannel(Expect(TokenKind::String).text);
            Expect(',');
            const int input = Expect(TokenKind::ChannelInput).value;
            if (VertexChannelBindings::IsValid(channel, input))
                channels.Bind(channel, input);
            else
                m_Errors.AddError(FormatString("Invalid channel binding (%d to %d)", channel, input), 0);
        } while (!Accept('}'));
        return channels;
    }

    void ReadMaterial(PassState& state) {
        Expect('{');
        while (!Accept('}')) {
            if (Accept(TokenKind::Ambient))
                state.ambient = ReadColor();
            else if (Accept(TokenKind::Diffuse))
                state.diffuse = ReadColor();
            else if (Accept(TokenKind::Specular))
                state.specular = ReadColor();
            else if (Accept(TokenKind::Emission))
                state.emission = ReadColor();
            else if (Accept(TokenKind::Shininess))
                state.shininess = ReadFloat();
            else
                StopAtSyntaxError();
        }
    }

    void ReadFog(PassState& state) {
        Expect('{');
        while (!Accept('}')) {
            if (Accept(TokenKind::Color)) {
                state.fogColor = ReadColor();
            } else if (Accept(TokenKind::Mode)) {
                state.fogMode = Expect(TokenKind::FogMode).value;
            } else if (Accept(TokenKind::Density)) {
                state.fogDensity = ReadFloat();
            } else {
                Expect(TokenKind::Range);
                state.fogStart = ReadFloat();
                Expect(',');
                state.fogEnd = ReadFloat();
            }
        }
    }

    // Texture stages.

    /// `SetTexture [_MainTex] { combine texture * primary Double, texture * primary }`
    PassStage ReadStage() {
        PassStage stage;
        stage.line = GetLine();
        stage.texture = ExpectPropertyName();
        if (!Accept('{')) return stage;
        while (!Accept('}')) {
            if (Accept(TokenKind::ConstantColor)) {
                stage.constantColor = ReadColor();
            } else if (Accept(TokenKind::Matrix)) {
                stage.matrix = ExpectPropertyName();
            } else {
                Expect(TokenKind::Combine);
                stage.color = stage.alpha = ReadCombiner();
                if (!Accept(',')) continue;
                stage.alpha = ReadCombiner();
                stage.alpha.sourceA |= kSourceAlpha;
                stage.alpha.sourceB |= kSourceAlpha;
            }
        }
        return stage;
    }

    uint8_t ReadSource() {
        if (!Accept(TokenKind::OneMinus)) return ExpectValue<uint8_t>(TokenKind::CombinerSource);
        Expect('-');
        return kSourceOneMinus | ExpectValue<uint8_t>(TokenKind::CombinerSource);
    }

    CombinerWord ReadCombiner() {
        CombinerWord word;
        word.sourceA = ReadSource();
        if (Accept('*'))
            ReadProduct(word);
        else if (Accept('+'))
            ReadSecondSource(word, Accept('-') ? kCombineAddSigned : kCombineAdd);
        else if (Accept('-'))
            ReadSecondSource(word, kCombineSubtract);
        else if (Accept(TokenKind::Dot3))
            ReadSecondSource(word, kCombineDot3);
        else if (Accept(TokenKind::Dot3Rgba))
            ReadSecondSource(word, kCombineDot3RGBA);
        else if (Accept(TokenKind::Lerp))
            ReadLerp(word);

        if (Accept(TokenKind::Double))
            word.scale = 2;
        else if (Accept(TokenKind::Quad))
            word.scale = 4;
        return word;
    }

    void ReadSecondSource(CombinerWord& word, int operation) {
        word.operation = static_cast<uint8_t>(operation);
        word.sourceB = ReadSource();
    }

    /// What follows `a *`: `b`, `b + c`, `b + - c` or `b - c`.
    void ReadProduct(CombinerWord& word) {
        const uint8_t factor = ReadSource();
        if (Accept('+')) {
            ReadSecondSource(word, (Accept('-') ? kCombineMultiplyAddSigned : kCombineMultiplyAdd) | factor);
        } else if (Accept('-')) {
            ReadSecondSource(word, kCombineMultiplySubtract | factor);
        } else {
            word.operation = kCombineModulate;
            word.sourceB = factor;
        }
    }

    /// What follows `a lerp`: `(s) b`.
    void ReadLerp(CombinerWord& word) {
        Expect('(');
        const uint8_t control = ReadSource();
        Expect(')');
        ReadSecondSource(word, kCombineLerp | control);
    }

    // GPU programs. The device runs none, so they are only read over: a pass that has one is not supported.

    void ReadProgram() {
        const std::string type = ExpectString();
        Expect('{');
        while (Accept(TokenKind::SubProgram)) {
            Accept(TokenKind::String);
            Expect('{');
            m_ProgramTexts.emplace_back();
            while (!Accept('}')) ReadProgramStatement();
        }
        if (type == "vp")
            AddProgram(m_HasVertexProgram, type);
        else if (type == "fp")
            AddProgram(m_HasFragmentProgram, type);
        else
            m_Errors.AddError("Shader program had errors", m_Next->line);
        Expect('}');
    }

    void AddProgram(bool& hasProgram, const std::string& type) {
        if (hasProgram)
            m_Errors.AddError(FormatString("Shader program of type '%s' already exists", type.c_str()), m_Next->line);
        hasProgram = true;
    }

    void ReadProgramStatement() {
        if (m_Next->kind == TokenKind::String) {
            m_ProgramTexts.back() = ExpectString();
            return;
        }
        switch ((m_Next++)->kind) {
        case TokenKind::Bind:
            Expect(TokenKind::String);
            Expect(TokenKind::ChannelInput);
            break;
        case TokenKind::Float:
        case TokenKind::Vector:
            Expect(TokenKind::Number);
            Expect(TokenKind::BracketedName);
            break;
        case TokenKind::Matrix:
            Expect(TokenKind::Number);
            Expect(TokenKind::BracketedName);
            Accept(TokenKind::Number);
            break;
        case TokenKind::SetTexture:
            Accept(TokenKind::Number);
            Expect(TokenKind::BracketedName);
            Expect(TokenKind::TextureDimension);
            break;
        case TokenKind::Keywords:
            Expect('{');
            while (!Accept('}')) Expect(TokenKind::String);
            break;
        case TokenKind::ConstBuffer:
        case TokenKind::BindCB:
            Expect(TokenKind::String);
            Expect(TokenKind::Number);
            break;
        default: --m_Next; StopAtSyntaxError();
        }
    }

    const Token* m_Next;
    /// What might have stood in the place of the next token: a character, or one of these kinds.
    struct MissedToken {
        TokenKind first, last;
        char character = 0;
    };
    std::vector<MissedToken> m_Missed;
    ParserShader& m_Shader;
    ShaderErrors& m_Errors;
    int m_CategoryDepth = 0;
    // Whether the current pass has such GPU programs.
    bool m_HasVertexProgram = false;
    bool m_HasFragmentProgram = false;
    std::vector<std::string> m_ProgramTexts;
};

} // namespace

bool ParseShaderText(std::string_view text, ParserShader& shader, ShaderErrors& errors) {
    const std::vector<Token> tokens = ScanShader(text, errors);
    try {
        Parser(tokens, shader, errors).ReadShader();
        return true;
    } catch (const ParseStopped&) {
        return false;
    }
}

} // namespace Lumora

} // namespace Nuvak
