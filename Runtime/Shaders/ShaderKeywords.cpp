#include "Runtime/Shaders/ShaderKeywords.h"

#include <algorithm>
#include <string>
#include <vector>

int GetOrCreateShaderKeyword(std::string_view keyword) {
    constexpr size_t kSharedBit = 31;
    static std::vector<std::string> keywords = {
        "SPOT",         "DIRECTIONAL",  "DIRECTIONAL_COOKIE",    "POINT",
        "POINT_COOKIE", "SHADOWS_OFF",  "SHADOWS_DEPTH",         "SHADOWS_SCREEN",
        "SHADOWS_CUBE", "SHADOWS_SOFT", "SHADOWS_SPLIT_SPHERES", "SHADOWS_NATIVE",
        "LIGHTMAP_OFF", "LIGHTMAP_ON",  "VERTEXLIGHT_ON",        "SOFTPARTICLES_ON",
    };
    const auto index = static_cast<size_t>(std::ranges::find(keywords, keyword) - keywords.begin());
    if (index == keywords.size() && index < kSharedBit) keywords.emplace_back(keyword);
    return static_cast<int>(index);
}
