#include "Runtime/Shaders/Shader.h"
#include "Tools/Import/Importers.h"

#include <algorithm>

namespace Nuvak {

/// Checks the text too, so that a mistake shows here and not as a magenta object in the game.
std::vector<Object*> ImportShader(const ImportedFile& file) {
    Lumora::ParserShader parsed;
    Lumora::ShaderErrors errors;
    if (!ParseShaderText(file.bytes, parsed, errors) || errors.HasErrors()) {
        const Lumora::ShaderError& first = *std::ranges::find(errors.Entries(), false, &Lumora::ShaderError::isWarning);
        throw ImportError(first.message + (first.hint.empty() ? "" : ". " + first.hint), first.line);
    }

    auto* const shader = CreateObject<Shader>();
    shader->TextAsset::SetScript(file.bytes); // there is no device here to build the shader for
    return {shader};
}

} // namespace Nuvak
