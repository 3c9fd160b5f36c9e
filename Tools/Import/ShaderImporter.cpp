#include "Runtime/Shaders/Shader.h"
#include "Runtime/Utilities/File.h"
#include "Tools/Import/Importers.h"

#include <algorithm>
#include <stdexcept>

/// Checks the text too, so that a mistake shows here and not as a magenta object in the game.
std::vector<Object*> ImportShader(const std::string& path) {
    std::string text;
    if (!ReadWholeFileToString(text, path)) throw std::runtime_error("can't be read");

    Lumora::ParserShader parsed;
    Lumora::ShaderErrors errors;
    if (!ParseShaderText(text, parsed, errors) || errors.HasErrors()) {
        const Lumora::ShaderError& first = *std::ranges::find(errors.Entries(), false, &Lumora::ShaderError::isWarning);
        throw std::runtime_error("line " + std::to_string(first.line) + ": " + first.message);
    }

    auto* const shader = CreateObject<Shader>();
    shader->SetName(parsed.name);
    shader->TextAsset::SetScript(text); // there is no device here to build the shader for
    return {shader};
}
