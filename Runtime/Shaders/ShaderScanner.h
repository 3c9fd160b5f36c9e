// Turns a shader text into a flat list of tokens.
//
// Which words are keywords depends on the words before them: "Color" opens a statement in a pass, is a vertex channel
// after "Bind", and a plain identifier in a texture block. So the scanner has a state, and some keywords change it.
#pragma once

#include "Runtime/Shaders/ShaderErrors.h"

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

namespace Lumora {

enum class TokenKind : uint8_t {
    End,
    Character, // anything that is no other token, most of all punctuation; its code is the value
    Identifier,
    String,        // "text", without its quotes
    BracketedName, // [text], without its brackets
    Number,

    // Words that stand for a number, which is the value.
    On,
    Off,
    BlendFactor,
    ChannelInput,
    ColorMaterialMode,
    ColorWriteMask,
    CombinerSource,
    Comparison,
    CullMode,
    FogMode,
    TexGenMode,
    TextureDimension,

    AlphaTest,
    AlphaToMask,
    Ambient,
    Bind,
    BindCB,
    BindChannels,
    Blend,
    Category,
    Color,
    ColorMask,
    ColorMaterial,
    Combine,
    ConstBuffer,
    ConstantColor,
    Cull,
    Density,
    Dependency,
    Diffuse,
    Dot3,
    Dot3Rgba,
    Double,
    Emission,
    Fallback,
    Float,
    Fog,
    GrabPass,
    Keywords,
    Lerp,
    Lighting,
    LightmapMode,
    Lod,
    Material,
    Matrix,
    Mode,
    Name,
    Offset,
    OneMinus,
    Pass,
    Program,
    Properties,
    Quad,
    Range,
    SeparateSpecular,
    SetTexture,
    Shader,
    Shininess,
    Specular,
    SubProgram,
    SubShader,
    Tags,
    TexGen,
    UsePass,
    Vector,
    ZTest,
    ZWrite,
};

struct Token {
    TokenKind kind = TokenKind::End;
    int line = 1; // where it ends
    int value = 0;
    float number = 0;
    std::string_view text = {}; // points into the scanned text
};

/// The keywords of some kinds, or an example of a kind without any.
std::set<std::string> ListWords(TokenKind first, TokenKind last);

/// The last token is always an End. What is wrong with comments and directives goes to `errors`, with the messages of
/// the text's own #error and #warning lines.
std::vector<Token> ScanShader(std::string_view text, ShaderErrors& errors);

} // namespace Lumora

} // namespace Nuvak
