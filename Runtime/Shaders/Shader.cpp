#include "Runtime/Shaders/Shader.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

using namespace Lumora;

namespace {

constexpr const char* kDefaultText =
    R"(Shader "Default" { SubShader { Pass { Cull Off SetTexture [_Dummy] { constantColor (1,0,1,1) combine constant } } } })";

PPtr<Shader>& DefaultShader() {
    static PPtr<Shader> shader;
    return shader;
}

void Print(const char* title, const std::string& name, const ShaderErrors& errors) {
    ConsolePrintf("%s: %s\n", title, name.c_str());
    for (const ShaderError& error : errors.Entries()) {
        const std::string place = error.line > 0 ? "line " + std::to_string(error.line) + ": " : "";
        ConsolePrintf("    %s%s\n", place.c_str(), error.message.c_str());
    }
}

} // namespace

Checked<Shader> Shader::Find(std::string_view name) {
    ScriptMapper* const mapper = GetManager<ScriptMapper>();
    return mapper ? mapper->FindShader(name) : nullptr;
}

void Shader::Awake(AwakeMode mode) {
    Super::Awake(mode);
    GetIntShader();
}

bool Shader::SetScript(std::string_view text) {
    m_Script = text;
    m_IntShader = nullptr;
    return IsSupported();
}

bool Shader::IsSupported() { return &GetIntShader() != &GetDefault().GetIntShader(); }

const IntShader& Shader::GetIntShader() {
    if (!m_IntShader) Parse();
    return *m_IntShader;
}

void Shader::Parse() {
    // Shaders may fall back to each other in a circle. One that is being read isn't there yet for the others.
    const auto findShader = [](const std::string& name) -> const IntShader* {
        Shader* const shader = Find(name);
        return shader && !shader->m_IsParsing ? &shader->GetIntShader() : nullptr;
    };

    m_IsParsing = true;
    ParserShader parsed;
    ShaderErrors errors;
    if (ParseShaderText(m_Script, parsed, errors) && !errors.HasErrors())
        m_IntShader = BuildShader(parsed, findShader, errors);
    SetName(parsed.name);
    m_IsParsing = false;

    if (m_IntShader && errors.Entries().empty()) return;
    Print(m_IntShader ? "Shader warnings" : "Unsupported", parsed.name, errors);
    if (!m_IntShader) m_IntShader = GetDefault().m_IntShader;
}

Shader& Shader::GetDefault() {
    PPtr<Shader>& shader = DefaultShader();
    if (!shader) {
        shader = CreateObject<Shader>();
        shader->SetHideFlags(kHideAndDontSave);
        shader->m_Script = kDefaultText;
        shader->Parse();
    }
    return *shader;
}

void Shader::CleanupDefault() {
    Object::DeleteObject(DefaultShader());
    Cleanup();
}

template <class TransferFunction> void Shader::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    if constexpr (TransferFunction::kIsReading) m_IntShader = nullptr;
}

IMPLEMENT_CLASS(Shader)

} // namespace Nuvak
