#include "Tools/ShaderCheck.h"

#include "Runtime/Shaders/ScriptMapper.h"

namespace Nuvak {

void ShaderCheck::Add(Lumora::ParserShader shader, std::string file) {
    const std::string name = shader.name;
    m_Entries.try_emplace(name, std::move(shader), std::move(file));
}

void ShaderCheck::Run(ContentErrors& errors) {
    for (auto& [name, entry] : m_Entries) {
        if (Build(name) || entry.file.empty() || entry.parsed.fallbackOff) continue;
        errors.Add(entry.file, 0, "No graphics card can run this shader.");
        for (const Lumora::ShaderError& error : entry.errors.Entries())
            if (error.line > 0) errors.Add(entry.file, error.line, error.message);
    }
}

const Lumora::IntShader* ShaderCheck::Build(std::string_view name) {
    auto found = m_Entries.find(name);
    if (found == m_Entries.end()) found = m_Entries.find(ScriptMapper::GetNewShaderName(name));
    if (found == m_Entries.end()) return nullptr;
    Entry& entry = found->second;
    if (!std::exchange(entry.isBegun, true))
        entry.built = BuildShader(
            entry.parsed, [this](const std::string& other) { return Build(other); }, entry.errors);
    return entry.built.get();
}

} // namespace Nuvak
