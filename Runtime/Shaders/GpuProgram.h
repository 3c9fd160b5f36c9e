// Texts of GPU programs. The device runs none, but says what is wrong with those that a shader brings.
#pragma once

#include "Runtime/Shaders/ShaderErrors.h"
#include "Runtime/Shaders/TextAsset.h"

namespace Nuvak {

/// Goes by how the text begins.
bool IsUnknownGpuProgramType(std::string_view text);
/// Speaks of each text only once in a run.
void CheckGpuProgram(const std::string& text, Lumora::ShaderErrors& errors);

/// A program as an asset of its own. It is only kept.
class CGProgram : public TextAsset {
    DECLARE_CLASS(CGProgram, TextAsset)
};

} // namespace Nuvak
