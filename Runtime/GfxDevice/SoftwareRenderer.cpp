#include "Runtime/GfxDevice/SoftwareRenderer.h"

#include "Runtime/GfxDevice/GL.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace Nuvak {

bool IsRenderedInSoftware() {
    constexpr std::array<std::string_view, 4> kNames = {"llvmpipe", "softpipe", "Software Rasterizer", "SwiftShader"};
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const std::string_view renderer = name ? name : "";
    return std::ranges::any_of(kNames, [&](std::string_view each) { return renderer.find(each) != renderer.npos; });
}

} // namespace Nuvak
