#include "Runtime/Shaders/GpuProgram.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

bool IsUnknownGpuProgramType(std::string_view text) {
    constexpr std::string_view kKnown[] = {"!!ARBvp1.0", "3.0-!!ARBvp1.0", "!!ARBfp1.0", "3.0-!!ARBfp1.0", "!!GLSL",
                                           "!!GLES",     "!!ATIfs1.0",     "vs_1_1",     "vs_2_0",         "vs_3_0",
                                           "ps_2_0",     "ps_3_0",         "vs_dx11",    "ps_dx11",        "vs_360",
                                           "ps_360",     "sce_vp_rsx",     "sce_fp_rsx", "agal_vs",        "agal_ps"};
    return std::ranges::none_of(kKnown, [&](std::string_view start) { return text.starts_with(start); });
}

void CheckGpuProgram(const std::string& text, Lumora::ShaderErrors& errors) {
    static std::set<std::string> seen;
    if (!seen.insert(text).second) return;
    if (text.starts_with("!!ATIfs1.0"))
        ConsolePrintf("@TODO: found ATIfs1.0 shader; those are not supported anymore\n");
    else if (text.starts_with("!!error"))
        ConsolePrintf("Shader had programs with errors, disabling subshader\n");
    else if (text.empty())
        errors.AddError("Empty program string", -1);
    else if (IsUnknownGpuProgramType(text))
        errors.AddError("Unrecognized program string: " + text.substr(0, 10) + " ...", -1);
}

template <class TransferFunction> void CGProgram::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(CGProgram)

} // namespace Nuvak
