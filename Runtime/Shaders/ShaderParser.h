// Reads a shader text into plain records: what the text says, before anything is looked up or made on the device.
#pragma once

#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/Math/Vector4f.h"
#include "Runtime/Shaders/PassState.h"
#include "Runtime/Shaders/ShaderErrors.h"

#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace Nuvak {

namespace Lumora {

/// A property that materials can set, with its first value.
struct ParserProperty {
    enum Kind { kFloat, kVector, kTexture };

    FastPropertyName name;
    Kind kind = kFloat;
    Vector4f value; // a float stands in x

    // Of textures only.
    FastPropertyName defaultTexture;
    TextureDimension dimension = kTextureDimensionNone;
    TexGenMode texGen = kTexGenDisabled;
    FastPropertyName matrix;
};

/// Draws with the given state.
struct ParserPass {
    int line = 0;
    PassState state;
    std::vector<PassStage> stages;
    bool hasPrograms = false; // GPU programs, which the device can't run
    std::vector<std::string> programTexts = {};
};

/// Stands for the passes of that name in another shader: "Shader/NAME".
struct ParserUsePass {
    int line = 0;
    std::string reference;
};

/// Copies the screen into a texture, "_GrabTexture" unless named.
struct ParserGrabPass {
    std::string name;
    FastPropertyName texture;
    ShaderTags tags;
};

struct ParserSubShader {
    std::vector<std::variant<ParserPass, ParserUsePass, ParserGrabPass>> passes;
    ShaderTags tags;
};

struct ParserDependency {
    std::string name;
    std::string shader;
};

struct ParserShader {
    std::string name;
    std::vector<ParserProperty> properties;
    std::vector<ParserSubShader> subShaders;
    std::string fallback;
    bool fallbackOff = false; // "Fallback Off": it's no fault when nothing in this shader can run
    std::vector<ParserDependency> dependencies;
};

/// False when the text ends at a syntax error; `shader` then holds what came before it, the name most of all. A text
/// can also be read whole and have errors.
bool ParseShaderText(std::string_view text, ParserShader& shader, ShaderErrors& errors);

} // namespace Lumora

} // namespace Nuvak
