// What a shader text becomes on this device: subshaders from the best to the plainest, each with the passes that draw
// an object one after the other. A shader also takes over the subshaders of its fallback.
#pragma once

#include "Runtime/Shaders/Pass.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

namespace Lumora {

struct SubShader {
    /// The passes that the device can run: the first ones, and the only ones to draw with. Shadow passes that it can't
    /// run stand behind them.
    std::span<const std::shared_ptr<const Pass>> UsablePasses() const {
        return std::span(passes).first(usablePassCount);
    }

    std::vector<std::shared_ptr<const Pass>> passes = {};
    size_t usablePassCount = 0;
    ShaderTags tags;
};

struct IntShader {
    /// The subshader that draws an object, -1 when none can.
    int GetActiveSubShader(bool usesLightmap) const { return usesLightmap ? lightmappedSubShader : plainSubShader; }
    /// The shader that the text names for a dependency, null when it names none.
    const std::string* GetDependency(std::string_view name) const;

    std::vector<SubShader> subShaders; ///< never empty
    PropertySheet defaults;            ///< the first values of the properties
    std::vector<ParserDependency> dependencies;

    int plainSubShader = -1;
    int lightmappedSubShader = -1;
    int renderQueue = 2000;
    bool ignoreProjector = false;
};

/// How a shader that refers to others gets them by name. Null when there is none.
using ShaderFinder = std::function<const IntShader*(const std::string& name)>;

/// Null when this device can run nothing of it.
std::unique_ptr<IntShader> BuildShader(const ParserShader& parsed, const ShaderFinder& findShader,
                                       ShaderErrors& errors);

/// The number of a queue such as "Transparent" or "Geometry+1"; none for any other text.
std::optional<int> ParseRenderQueue(std::string_view text);

} // namespace Lumora

} // namespace Nuvak
