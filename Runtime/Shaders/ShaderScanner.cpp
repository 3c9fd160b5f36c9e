#include "Runtime/Shaders/ShaderScanner.h"

#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/GfxDevice/RenderStates.h"
#include "Runtime/GfxDevice/TextureStage.h"
#include "Runtime/GfxDevice/VertexChannelBindings.h"
#include "Runtime/Shaders/PassState.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <functional>
#include <string>

namespace Nuvak {

namespace Lumora {
namespace {

// What the text is about at a place, as bits: a keyword counts in one or several states.
enum State : uint8_t {
    kStay = 0, // as a keyword's next state: the state remains
    kStatements = 1,
    kComparison = 2,    // after ZTest and AlphaTest
    kColorMask = 4,     // after ColorMask
    kColorMaterial = 8, // after ColorMaterial
    kTextureBlock = 16, // from SetTexture or a texture dimension to the next closing brace
    kFogBlock = 32,     // from Fog to the next closing brace
    kTexGen = 64,       // after TexGen
    kBind = 128,        // after Bind
};
constexpr uint8_t kAnyStatements = kStatements | kTexGen | kBind;

struct Keyword {
    std::string_view text;
    uint8_t states;
    TokenKind kind;
    int value = 0;
    State next = kStay;
};

constexpr Keyword kKeywords[] = {
    {"AlphaTest", kAnyStatements, TokenKind::AlphaTest, 0, kComparison},
    {"AlphaToMask", kAnyStatements, TokenKind::AlphaToMask},
    {"Ambient", kAnyStatements, TokenKind::Ambient},
    {"Bind", kAnyStatements, TokenKind::Bind, 0, kBind},
    {"BindChannels", kAnyStatements, TokenKind::BindChannels},
    {"Blend", kAnyStatements, TokenKind::Blend},
    {"Category", kAnyStatements, TokenKind::Category},
    {"Color", kStatements | kTexGen, TokenKind::Color},
    {"ColorMask", kAnyStatements, TokenKind::ColorMask, 0, kColorMask},
    {"ColorMaterial", kAnyStatements, TokenKind::ColorMaterial, 0, kColorMaterial},
    {"Cull", kAnyStatements, TokenKind::Cull},
    {"Dependency", kAnyStatements, TokenKind::Dependency},
    {"Diffuse", kAnyStatements, TokenKind::Diffuse},
    {"Emission", kAnyStatements, TokenKind::Emission},
    {"Fallback", kAnyStatements, TokenKind::Fallback},
    {"Fog", kAnyStatements, TokenKind::Fog, 0, kFogBlock},
    {"GrabPass", kAnyStatements, TokenKind::GrabPass},
    {"Lighting", kAnyStatements, TokenKind::Lighting},
    {"LOD", kAnyStatements, TokenKind::Lod},
    {"Material", kAnyStatements, TokenKind::Material},
    {"Name", kAnyStatements, TokenKind::Name},
    {"Offset", kAnyStatements, TokenKind::Offset},
    {"Pass", kAnyStatements, TokenKind::Pass},
    {"Program", kAnyStatements, TokenKind::Program},
    {"Properties", kAnyStatements, TokenKind::Properties},
    {"Range", kAnyStatements, TokenKind::Range},
    {"SeparateSpecular", kAnyStatements, TokenKind::SeparateSpecular},
    {"SetTexture", kStatements, TokenKind::SetTexture, 0, kTextureBlock},
    {"Shader", kAnyStatements, TokenKind::Shader},
    {"Shininess", kAnyStatements, TokenKind::Shininess},
    {"Specular", kAnyStatements, TokenKind::Specular},
    {"SubProgram", kAnyStatements, TokenKind::SubProgram},
    {"SubShader", kAnyStatements, TokenKind::SubShader},
    {"Tags", kAnyStatements, TokenKind::Tags},
    {"UsePass", kAnyStatements, TokenKind::UsePass},
    {"ZTest", kAnyStatements, TokenKind::ZTest, 0, kComparison},
    {"ZWrite", kAnyStatements, TokenKind::ZWrite},

    {"On", kAnyStatements, TokenKind::On},
    {"True", kAnyStatements, TokenKind::On},
    {"Off", kAnyStatements, TokenKind::Off},
    {"False", kAnyStatements, TokenKind::Off},
    {"Front", kAnyStatements, TokenKind::CullMode, kCullFront},
    {"Back", kAnyStatements, TokenKind::CullMode, kCullBack},

    {"Zero", kAnyStatements, TokenKind::BlendFactor, kBlendZero},
    {"One", kAnyStatements, TokenKind::BlendFactor, kBlendOne},
    {"DstColor", kAnyStatements, TokenKind::BlendFactor, kBlendDestinationColor},
    {"SrcColor", kAnyStatements, TokenKind::BlendFactor, kBlendSourceColor},
    {"OneMinusDstColor", kAnyStatements, TokenKind::BlendFactor, kBlendOneMinusDestinationColor},
    {"SrcAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendSourceAlpha},
    {"OneMinusSrcColor", kAnyStatements, TokenKind::BlendFactor, kBlendOneMinusSourceColor},
    {"DstAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendDestinationAlpha},
    {"OneMinusDstAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendOneMinusDestinationAlpha},
    {"SrcAlphaSaturate", kAnyStatements, TokenKind::BlendFactor, kBlendSourceAlphaSaturate},
    {"OneMinusSrcAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendOneMinusSourceAlpha},
    {"ConstantColor", kAnyStatements, TokenKind::BlendFactor, kBlendOne},
    {"OneMinusConstantColor", kAnyStatements, TokenKind::BlendFactor, kBlendZero},
    {"ConstantAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendOne},
    {"OneMinusConstantAlpha", kAnyStatements, TokenKind::BlendFactor, kBlendZero},

    {"Never", kComparison, TokenKind::Comparison, kCompareNever, kStatements},
    {"Less", kComparison, TokenKind::Comparison, kCompareLess, kStatements},
    {"Equal", kComparison, TokenKind::Comparison, kCompareEqual, kStatements},
    {"LEqual", kComparison, TokenKind::Comparison, kCompareLessEqual, kStatements},
    {"Greater", kComparison, TokenKind::Comparison, kCompareGreater, kStatements},
    {"NotEqual", kComparison, TokenKind::Comparison, kCompareNotEqual, kStatements},
    {"GEqual", kComparison, TokenKind::Comparison, kCompareGreaterEqual, kStatements},
    {"Always", kComparison, TokenKind::Comparison, kCompareAlways, kStatements},
    {"True", kComparison, TokenKind::Comparison, kCompareLessEqual, kStatements},
    {"False", kComparison, TokenKind::Off, 0, kStatements},
    {"Off", kComparison, TokenKind::Off, 0, kStatements},

    {"BindCB", kStatements | kTextureBlock, TokenKind::BindCB},
    {"ConstBuffer", kStatements | kTextureBlock, TokenKind::ConstBuffer},
    {"Float", kStatements | kTextureBlock, TokenKind::Float},
    {"Keywords", kStatements | kTextureBlock, TokenKind::Keywords},
    {"Matrix", kStatements | kTextureBlock, TokenKind::Matrix},
    {"Vector", kStatements | kTextureBlock, TokenKind::Vector},
    {"2D", kStatements | kTextureBlock, TokenKind::TextureDimension, kTextureDimension2D, kTextureBlock},
    {"3D", kStatements | kTextureBlock, TokenKind::TextureDimension, kTextureDimension3D, kTextureBlock},
    {"Cube", kStatements | kTextureBlock, TokenKind::TextureDimension, kTextureDimensionCube, kTextureBlock},
    {"Rect", kStatements | kTextureBlock, TokenKind::TextureDimension, kTextureDimension2D, kTextureBlock},
    {"Any", kStatements | kTextureBlock, TokenKind::TextureDimension, kTextureDimensionAny, kTextureBlock},

    {"Bind", kTextureBlock, TokenKind::Bind},
    {"Combine", kTextureBlock, TokenKind::Combine},
    {"ConstantColor", kTextureBlock, TokenKind::ConstantColor},
    {"Dot3", kTextureBlock, TokenKind::Dot3},
    {"Dot3Rgba", kTextureBlock, TokenKind::Dot3Rgba},
    {"Double", kTextureBlock, TokenKind::Double},
    {"Lerp", kTextureBlock, TokenKind::Lerp},
    {"LightmapMode", kTextureBlock, TokenKind::LightmapMode},
    {"One", kTextureBlock, TokenKind::OneMinus},
    {"Quad", kTextureBlock, TokenKind::Quad},
    {"SetTexture", kTextureBlock, TokenKind::SetTexture},
    {"TexGen", kTextureBlock, TokenKind::TexGen, 0, kTexGen},
    {"Previous", kTextureBlock, TokenKind::CombinerSource, kSourcePrevious},
    {"Texture", kTextureBlock, TokenKind::CombinerSource, kSourceTexture},
    {"Constant", kTextureBlock, TokenKind::CombinerSource, kSourceConstant},
    {"Primary", kTextureBlock, TokenKind::CombinerSource, kSourcePrimary},

    {"Color", kFogBlock, TokenKind::Color},
    {"Density", kFogBlock, TokenKind::Density},
    {"Mode", kFogBlock, TokenKind::Mode},
    {"Range", kFogBlock, TokenKind::Range},
    {"Off", kFogBlock, TokenKind::FogMode, kFogDisabled},
    {"Linear", kFogBlock, TokenKind::FogMode, kFogLinear},
    {"Exp", kFogBlock, TokenKind::FogMode, kFogExponential},
    {"Exp2", kFogBlock, TokenKind::FogMode, kFogExponentialSquared},
    {"Global", kFogBlock, TokenKind::FogMode, kFogGlobal},

    {"Emission", kColorMaterial, TokenKind::ColorMaterialMode, kColorMaterialEmission, kStatements},
    {"AmbientAndDiffuse", kColorMaterial, TokenKind::ColorMaterialMode, kColorMaterialAmbientAndDiffuse, kStatements},

    {"SphereMap", kTexGen, TokenKind::TexGenMode, kTexGenSphereMap, kTextureBlock},
    {"ObjectLinear", kTexGen, TokenKind::TexGenMode, kTexGenObjectLinear, kTextureBlock},
    {"EyeLinear", kTexGen, TokenKind::TexGenMode, kTexGenEyeLinear, kTextureBlock},
    {"CubeReflect", kTexGen, TokenKind::TexGenMode, kTexGenCubeReflect, kTextureBlock},
    {"CubeNormal", kTexGen, TokenKind::TexGenMode, kTexGenCubeNormal, kTextureBlock},

    {"Vertex", kBind, TokenKind::ChannelInput, kInputVertex, kStatements},
    {"Color", kBind, TokenKind::ChannelInput, kInputColor, kStatements},
    {"Color0", kBind, TokenKind::ChannelInput, kInputColor, kStatements},
    {"Normal", kBind, TokenKind::ChannelInput, kInputNormal, kStatements},
    {"TexCoord", kBind, TokenKind::ChannelInput, kInputTexCoord, kStatements},
    {"TexCoord0", kBind, TokenKind::ChannelInput, kInputTexCoord0, kStatements},
    {"TexCoord1", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 1, kStatements},
    {"TexCoord2", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 2, kStatements},
    {"TexCoord3", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 3, kStatements},
    {"TexCoord4", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 4, kStatements},
    {"TexCoord5", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 5, kStatements},
    {"TexCoord6", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 6, kStatements},
    {"TexCoord7", kBind, TokenKind::ChannelInput, kInputTexCoord0 + 7, kStatements},
    {"Attr0", kBind, TokenKind::ChannelInput, kInputAttribute0, kStatements},
    {"Attr1", kBind, TokenKind::ChannelInput, kInputAttribute0 + 1, kStatements},
    {"Attr2", kBind, TokenKind::ChannelInput, kInputAttribute0 + 2, kStatements},
    {"Attr3", kBind, TokenKind::ChannelInput, kInputAttribute0 + 3, kStatements},
    {"Attr4", kBind, TokenKind::ChannelInput, kInputAttribute0 + 4, kStatements},
    {"Attr5", kBind, TokenKind::ChannelInput, kInputAttribute0 + 5, kStatements},
    {"Attr6", kBind, TokenKind::ChannelInput, kInputAttribute0 + 6, kStatements},
    {"Attr7", kBind, TokenKind::ChannelInput, kInputAttribute0 + 7, kStatements},
    {"Attr8", kBind, TokenKind::ChannelInput, kInputAttribute0 + 8, kStatements},
    {"Attr9", kBind, TokenKind::ChannelInput, kInputAttribute0 + 9, kStatements},
    {"Attr10", kBind, TokenKind::ChannelInput, kInputAttribute0 + 10, kStatements},
    {"Attr11", kBind, TokenKind::ChannelInput, kInputAttribute0 + 11, kStatements},
    {"Attr12", kBind, TokenKind::ChannelInput, kInputAttribute0 + 12, kStatements},
    {"Attr13", kBind, TokenKind::ChannelInput, kInputAttribute0 + 13, kStatements},
    {"Attr14", kBind, TokenKind::ChannelInput, kInputAttribute0 + 14, kStatements},
    {"Attr15", kBind, TokenKind::ChannelInput, kInputAttribute0 + 15, kStatements},
};

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool IsWordStart(char c) { return IsLetter(c) || c == '_' || c == '#'; }
constexpr bool IsWordPart(char c) { return IsWordStart(c) || IsDigit(c); }
constexpr bool IsBlank(char c) { return c == ' ' || c == '\t'; }
constexpr bool IsLineEnd(char c) { return c == '\n' || c == '\r'; }

/// The number of characters from `start` on that satisfy `test`.
template <class Test> size_t RunLength(std::string_view text, size_t start, Test test) {
    const std::string_view rest = text.substr(std::min(start, text.size()));
    return static_cast<size_t>(std::ranges::find_if_not(rest, test) - rest.begin());
}

size_t WordLength(std::string_view text) {
    return !text.empty() && IsWordStart(text[0]) ? RunLength(text, 0, IsWordPart) : 0;
}

/// "-12.5", "12.", ".5"; there are no exponents.
size_t NumberLength(std::string_view text) {
    const size_t sign = text.starts_with('-') ? 1 : 0;
    const size_t whole = RunLength(text, sign, IsDigit);
    const size_t point = sign + whole;
    if (point == text.size() || text[point] != '.') return whole > 0 ? point : 0;
    const size_t fraction = RunLength(text, point + 1, IsDigit);
    return whole + fraction > 0 ? point + 1 + fraction : 0;
}

float NumberValue(std::string_view text) {
    double value = 0, place = 0.1;
    bool inFraction = false;
    for (const char c : text) {
        if (c == '.') {
            inFraction = true;
        } else if (IsDigit(c) && inFraction) {
            value += (c - '0') * place;
            place *= 0.1;
        } else if (IsDigit(c)) {
            value = value * 10 + (c - '0');
        }
    }
    return static_cast<float>(text.starts_with('-') ? -value : value);
}

int ToInt(float value) {
    constexpr double kLimit = 2147483647;
    return static_cast<int>(std::clamp<double>(value, -kLimit, kLimit));
}

/// A letter of a ColorMask statement as its bit of the write mask; '0' is a mask without bits.
constexpr int ColorMaskBit(char c) {
    switch (ToUpper(c)) {
    case 'R': return kWriteRed;
    case 'G': return kWriteGreen;
    case 'B': return kWriteBlue;
    case 'A': return kWriteAlpha;
    default: return 0;
    }
}
constexpr bool IsColorMaskPart(char c) { return c == '0' || ColorMaskBit(c) != 0; }

/// Two different line-end characters in a row are one line end.
int CountLineEnds(std::string_view text) {
    int count = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (!IsLineEnd(text[i])) continue;
        ++count;
        if (i + 1 < text.size() && IsLineEnd(text[i + 1]) && text[i + 1] != text[i]) ++i;
    }
    return count;
}

/// The length of the block comment that `text` starts with, npos when it is not closed. Comments nest. The slash that
/// closes one may open the next, so "*/*" leaves the depth as it was.
size_t BlockCommentLength(std::string_view text) {
    int depth = 1;
    size_t position = 2;
    const auto next = [&] { return position < text.size() ? text[position++] : '\0'; };
    while (position < text.size()) {
        char c = next();
        if (c == '*') {
            do c = next();
            while (c == '*');
            if (c == '/' && --depth == 0) return position;
        }
        if (c == '/' && next() == '*') ++depth;
    }
    return std::string_view::npos;
}

class Scanner {
public:
    Scanner(std::string_view text, ShaderErrors& errors) : m_Rest(text), m_Errors(errors) {}

    std::vector<Token> Scan() {
        std::vector<Token> tokens;
        do tokens.push_back(Next());
        while (tokens.back().kind != TokenKind::End);
        return tokens;
    }

private:
    Token Next() {
        if (m_State == kColorMaterial) return ReadColorMaterialMode();
        while (SkipBlankOrComment() || ReadDirective()) {
        }
        if (m_Rest.empty()) return {TokenKind::End, m_Line};

        // The longest match wins, and a keyword over another token of the same length.
        const size_t wordLength = WordLength(m_Rest);
        const size_t numberLength = NumberLength(m_Rest);
        if (m_State == kColorMask) {
            const size_t maskLength = RunLength(m_Rest, 0, IsColorMaskPart);
            if (maskLength > 0 && maskLength >= std::max(wordLength, numberLength)) return ReadColorMask(maskLength);
        }
        const size_t keywordLength = wordLength > 0 ? wordLength : std::string_view("2D").size();
        if (const Keyword* keyword = FindKeyword(m_Rest.substr(0, keywordLength))) return ReadKeyword(*keyword);
        if (wordLength > 0) return Take(TokenKind::Identifier, wordLength);
        if (numberLength > 0) return ReadNumber(numberLength);
        if (m_Rest[0] == '"') return ReadString();
        if (m_Rest[0] == '[') return ReadBracketedName();
        return ReadCharacter();
    }

    const Keyword* FindKeyword(std::string_view text) const {
        const auto keyword = std::ranges::find_if(kKeywords, [&](const Keyword& candidate) {
            return (candidate.states & m_State) && candidate.text.size() == text.size() &&
                   CompareNoCase(candidate.text, text) == 0;
        });
        return keyword != std::end(kKeywords) ? &*keyword : nullptr;
    }

    Token ReadKeyword(const Keyword& keyword) {
        Token token = Take(keyword.kind, keyword.text.size(), keyword.value);
        if (keyword.next != kStay) m_State = keyword.next;

        constexpr std::string_view alpha = " alpha"; // exactly one space
        if (keyword.kind == TokenKind::CombinerSource && CompareNoCase(m_Rest.substr(0, alpha.size()), alpha) == 0) {
            Skip(alpha.size());
            token.value |= kSourceAlpha;
        }
        return token;
    }

    /// Whatever stands before it is passed over, and its lines aren't counted.
    Token ReadColorMaterialMode() {
        for (; !m_Rest.empty(); m_Rest.remove_prefix(1))
            for (const Keyword& keyword : kKeywords)
                if (keyword.kind == TokenKind::ColorMaterialMode &&
                    CompareNoCase(m_Rest.substr(0, keyword.text.size()), keyword.text) == 0)
                    return ReadKeyword(keyword);
        return {TokenKind::End, m_Line};
    }

    Token ReadColorMask(size_t length) {
        Token token = Take(TokenKind::ColorWriteMask, length);
        for (const char c : token.text) token.value |= ColorMaskBit(c);
        m_State = kStatements;
        return token;
    }

    Token ReadNumber(size_t length) {
        Token token = Take(TokenKind::Number, length);
        token.number = NumberValue(token.text);
        token.value = ToInt(token.number);
        return token;
    }

    Token ReadString() {
        const size_t end = m_Rest.find('"', 1);
        if (end == std::string_view::npos) return ReadCharacter();
        return TakeInside(TokenKind::String, end + 1);
    }

    Token ReadBracketedName() {
        const size_t end = 1 + RunLength(m_Rest, 1, IsWordPart);
        if (end == 1 || !m_Rest.substr(end).starts_with(']')) return ReadCharacter();
        return TakeInside(TokenKind::BracketedName, end + 1);
    }

    Token ReadCharacter() {
        if (m_Rest[0] == '}') m_State = kStatements;
        return Take(TokenKind::Character, 1, m_Rest[0]);
    }

    /// Moves on by `length` characters and counts the line ends among them.
    std::string_view Skip(size_t length) {
        const std::string_view skipped = m_Rest.substr(0, length);
        m_Line += CountLineEnds(skipped);
        m_Rest.remove_prefix(skipped.size());
        return skipped;
    }

    Token Take(TokenKind kind, size_t length, int value = 0) {
        const std::string_view text = Skip(length);
        return {kind, m_Line, value, 0, text};
    }

    /// The same without the first and last character in the token's text.
    Token TakeInside(TokenKind kind, size_t length) {
        Token token = Take(kind, length);
        token.text = token.text.substr(1, length - 2);
        return token;
    }

    /// No more tokens follow an error that leaves open where the text goes on.
    void Stop(const char* message) {
        m_Errors.AddError(std::string("Parse error: ") + message, m_Line);
        m_Rest = {};
    }

    bool SkipBlankOrComment() {
        if (const size_t length = RunLength(m_Rest, 0, [](char c) { return IsBlank(c) || IsLineEnd(c); })) {
            Skip(length);
        } else if (m_Rest.starts_with("//")) {
            Skip(RunLength(m_Rest, 0, std::not_fn(IsLineEnd)));
        } else if (m_Rest.starts_with("/*")) {
            const size_t length = BlockCommentLength(m_Rest);
            Skip(length);
            if (length == std::string_view::npos) Stop("Block comment not closed (EOF in comment)");
        } else {
            return false;
        }
        return true;
    }

    bool ReadDirective() {
        const std::string_view word = m_Rest.substr(0, WordLength(m_Rest));
        if (CompareNoCase(word, "#line") == 0) {
            Skip(word.size());
            ReadLineDirective();
        } else if (CompareNoCase(word, "#warning") == 0 || CompareNoCase(word, "#error") == 0) {
            Skip(word.size());
            ReadMessageDirective(CompareNoCase(word, "#warning") == 0);
        } else {
            return false;
        }
        return true;
    }

    /// "#LINE 40" gives the next line the number 40.
    void ReadLineDirective() {
        std::string digits;
        while (!m_Rest.empty() && (IsBlank(m_Rest[0]) || IsDigit(m_Rest[0]))) {
            if (IsDigit(m_Rest[0])) digits += m_Rest[0];
            m_Rest.remove_prefix(1);
        }
        if (m_Rest.empty()) return Stop("EOF in #LINE directive");
        Skip(m_Rest.starts_with("\r\n") ? 2 : 1);
        constexpr int kLastLine = 1'000'000'000; // leaves room to count on
        m_Line = std::min(ToInt(NumberValue(digits)), kLastLine);
    }

    void ReadMessageDirective(bool isWarning) {
        Skip(RunLength(m_Rest, 0, IsBlank));
        const size_t length = RunLength(m_Rest, 0, std::not_fn(IsLineEnd));
        if (length == 0 || length == m_Rest.size())
            return Stop(isWarning ? "#warning not terminated" : "#error not terminated");
        const int line = m_Line;
        std::string message(Skip(length));
        if (isWarning)
            m_Errors.AddWarning(std::move(message), line);
        else
            m_Errors.AddError(std::move(message), line);
    }

    std::string_view m_Rest;
    int m_Line = 1;
    State m_State = kStatements;
    ShaderErrors& m_Errors;
};

} // namespace

std::set<std::string> ListWords(TokenKind first, TokenKind last) {
    switch (first) {
    case TokenKind::Identifier: return {"_Name"};
    case TokenKind::String: return {"\"text\""};
    case TokenKind::BracketedName: return {"[_Name]"};
    case TokenKind::Number: return {"0.5"};
    default: break;
    }
    std::set<std::string> words;
    for (const Keyword& keyword : kKeywords)
        if (keyword.kind >= first && keyword.kind <= last) words.emplace(keyword.text);
    return words;
}

std::vector<Token> ScanShader(std::string_view text, ShaderErrors& errors) { return Scanner(text, errors).Scan(); }

} // namespace Lumora

} // namespace Nuvak
