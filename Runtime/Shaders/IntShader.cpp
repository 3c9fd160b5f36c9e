#include "Runtime/Shaders/IntShader.h"

#include "Runtime/Shaders/GpuProgram.h"
#include "Runtime/Shaders/GrabPass.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <cstdlib>

namespace Nuvak {

namespace Lumora {
namespace {

bool HasPass(const SubShader& subShader, std::initializer_list<LightMode> modes) {
    return std::ranges::any_of(subShader.UsablePasses(), [&](const auto& pass) {
        return std::ranges::find(modes, pass->GetLightMode()) != modes.end();
    });
}

bool HasLightmapPass(const SubShader& subShader) { return HasPass(subShader, {kVertexLM, kVertexLMRGBM}); }

/// Passes that are always drawn are enough, unless the others are made for another kind of lighting.
bool DrawsPlainObjects(const SubShader& subShader) {
    if (HasPass(subShader, {kVertex})) return true;
    return HasPass(subShader, {kAlways}) && !HasLightmapPass(subShader) &&
           !HasPass(subShader, {kForwardBase, kPrepassBase, kPrepassFinal});
}

class Builder {
public:
    Builder(const ParserShader& parsed, const ShaderFinder& findShader, ShaderErrors& errors)
        : m_Parsed(parsed), m_FindShader(findShader), m_Errors(errors) {}

    std::unique_ptr<IntShader> Build() {
        for (const ParserProperty& property : m_Parsed.properties) AddProperty(property);
        for (const ParserSubShader& subShader : m_Parsed.subShaders) AddSubShader(subShader);
        DropUnusableSubShaders();
        if (m_Shader->subShaders.empty())
            for (const ShaderError& obstacle : m_Obstacles) m_Errors.AddWarning(obstacle.message, obstacle.line);
        AddFallback();
        FindDependencies();
        if (m_Shader->subShaders.empty()) {
            if (!m_Parsed.fallbackOff) m_Errors.AddWarning("No subshaders can run on this graphics card", -1);
            return nullptr;
        }
        ReadTags();
        SelectSubShaders();
        return std::move(m_Shader);
    }

private:
    void AddProperty(const ParserProperty& property) {
        PropertySheet& defaults = m_Shader->defaults;
        switch (property.kind) {
        case ParserProperty::kFloat: defaults.SetFloat(property.name, property.value.x); break;
        case ParserProperty::kVector: defaults.SetVector(property.name, property.value); break;
        case ParserProperty::kTexture:
            TexEnv environment(property.dimension);
            environment.defaultTexture = property.defaultTexture;
            environment.matrixProperty = property.matrix;
            environment.texGen = property.texGen;
            defaults.textures[property.name] = environment;
            break;
        }
    }

    void AddSubShader(const ParserSubShader& parsed) {
        SubShader subShader;
        subShader.tags = parsed.tags;
        for (const auto& pass : parsed.passes)
            if (!std::visit([&](const auto& pass) { return AddPass(pass, subShader); }, pass)) return;
        m_Shader->subShaders.push_back(std::move(subShader));
    }

    bool AddPass(const ParserPass& parsed, SubShader& subShader) {
        for (const std::string& text : parsed.programTexts) CheckGpuProgram(text, m_Errors);
        const std::optional<ShaderError> obstacle = FindObstacle(parsed, m_Shader->defaults);
        if (obstacle) m_Obstacles.push_back(*obstacle);
        subShader.passes.push_back(std::make_shared<DrawPass>(parsed, m_Shader->defaults, !obstacle));
        return true;
    }

    bool AddPass(const ParserGrabPass& parsed, SubShader& subShader) {
        subShader.passes.push_back(std::make_shared<GrabPass>(parsed));
        return true;
    }

    /// False when the pass that another shader should lend isn't there.
    bool AddPass(const ParserUsePass& parsed, SubShader& subShader) {
        const size_t slash = parsed.reference.rfind('/');
        if (slash == std::string::npos || slash == 0) {
            m_Errors.AddError("UsePass: unable to separate shader/passname part in '" + parsed.reference + "'", -1);
            return false;
        }
        const size_t countBefore = subShader.passes.size();
        if (const IntShader* const lender = m_FindShader(parsed.reference.substr(0, slash)))
            std::ranges::copy_if(
                lender->subShaders[0].passes, std::back_inserter(subShader.passes),
                [name = parsed.reference.substr(slash + 1)](const auto& pass) { return pass->GetName() == name; });
        if (subShader.passes.size() > countBefore) return true;
        m_Obstacles.push_back({parsed.line, "UsePass: there is no pass '" + parsed.reference + "'"});
        return false;
    }

    void AddFallback() {
        const std::string& fallback = m_Parsed.fallback;
        if (fallback.empty()) return;
        if (fallback == m_Parsed.name) {
            m_Errors.AddWarning("can't fallback to the same shader name '" + fallback + "'", 0);
        } else if (const IntShader* const shader = m_FindShader(fallback)) {
            std::ranges::copy(shader->subShaders, std::back_inserter(m_Shader->subShaders));
        } else {
            ConsolePrintf("Shader '%s': fallback shader '%s' not found\n", m_Parsed.name.c_str(), fallback.c_str());
        }
    }

    void FindDependencies() {
        m_Shader->dependencies = m_Parsed.dependencies;
        for (const auto& [name, shader] : m_Parsed.dependencies)
            if (!m_FindShader(shader))
                ConsolePrintf("Shader '%s': dependency '%s' shader '%s' not found\n", m_Parsed.name.c_str(),
                              name.c_str(), shader.c_str());
    }

    void DropUnusableSubShaders() {
        std::vector<SubShader> usable;
        for (SubShader& subShader : m_Shader->subShaders)
            if (KeepUsablePasses(subShader)) usable.push_back(std::move(subShader));
        m_Shader->subShaders = std::move(usable);
    }

    /// False when a pass that the subshader can't do without doesn't run on this device.
    static bool KeepUsablePasses(SubShader& subShader) {
        std::erase_if(subShader.passes,
                      [](const auto& pass) { return !pass->IsSupported() && pass->GetLightMode() == kVertexLMRGBM; });
        const auto unusable = std::ranges::stable_partition(subShader.passes, &Pass::IsSupported);
        subShader.usablePassCount = subShader.passes.size() - unusable.size();
        return std::ranges::all_of(unusable, &Pass::IsShadowPass);
    }

    /// The first subshader speaks for the whole shader.
    void ReadTags() {
        const ShaderTags& tags = m_Shader->subShaders[0].tags;
        m_Shader->ignoreProjector = tags.Has("IgnoreProjector", "True");
        const std::string* const queue = tags.Find("Queue");
        if (!queue) return;
        if (const std::optional<int> number = ParseRenderQueue(*queue))
            m_Shader->renderQueue = *number;
        else
            ReportMessage("Undefined Queue: '" + *queue + "'");
    }

    void SelectSubShaders() {
        const std::vector<SubShader>& subShaders = m_Shader->subShaders;
        const auto findFirst = [&](auto test) {
            const auto found = std::ranges::find_if(subShaders, test);
            return found != subShaders.end() ? static_cast<int>(found - subShaders.begin()) : -1;
        };
        m_Shader->plainSubShader = findFirst(DrawsPlainObjects);
        m_Shader->lightmappedSubShader = findFirst(HasLightmapPass);
        // Without a pass made for lightmaps, an object that has one gets at least the passes that are always drawn.
        if (m_Shader->lightmappedSubShader < 0) m_Shader->lightmappedSubShader = m_Shader->plainSubShader;
    }

    const ParserShader& m_Parsed;
    const ShaderFinder& m_FindShader;
    ShaderErrors& m_Errors;
    std::vector<ShaderError> m_Obstacles; // what keeps subshaders from running
    std::unique_ptr<IntShader> m_Shader = std::make_unique<IntShader>();
};

} // namespace

const std::string* IntShader::GetDependency(std::string_view name) const {
    const auto dependency = std::ranges::find(dependencies, name, &ParserDependency::name);
    return dependency != dependencies.end() ? &dependency->shader : nullptr;
}

std::unique_ptr<IntShader> BuildShader(const ParserShader& parsed, const ShaderFinder& findShader,
                                       ShaderErrors& errors) {
    return Builder(parsed, findShader, errors).Build();
}

std::optional<int> ParseRenderQueue(std::string_view text) {
    constexpr struct {
        std::string_view name;
        int number;
    } kQueues[] = {
        {"BACKGROUND", 1000}, {"GEOMETRY", 2000}, {"ALPHATEST", 2450}, {"TRANSPARENT", 3000}, {"OVERLAY", 4000}};
    constexpr long kLastQueue = 32767;

    const std::string upperCase = ToUpperCopy(std::string(text));
    for (const auto& [name, number] : kQueues) {
        if (!upperCase.starts_with(name)) continue;
        const char* const rest = upperCase.c_str() + name.size();
        char* end = nullptr;
        const long offset = std::strtol(rest, &end, 10);
        if (*rest != '\0' && end == rest) return std::nullopt;
        return static_cast<int>(std::clamp(std::clamp(offset, -kLastQueue, kLastQueue) + number, 0L, kLastQueue));
    }
    return std::nullopt;
}

} // namespace Lumora

} // namespace Nuvak
