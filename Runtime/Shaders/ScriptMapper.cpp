#include "Runtime/Shaders/ScriptMapper.h"

#include "Runtime/BaseClasses/ImplementClass.h"

#include <algorithm>

namespace Nuvak {

namespace {

struct RenamedShader {
    std::string_view oldName;
    std::string_view newName;
};

constexpr RenamedShader kRenamedShaders[] = {
    {" VertexLit", "VertexLit"},
    {" Diffuse", "Diffuse"},
    {" Glossy", "Specular"},
    {" Bumped", "Bumped Diffuse"},
    {" BumpedSpecular", "Bumped Specular"},
    {"ParallaxBump/Diffuse", "Parallax Diffuse"},
    {"ParallaxBump/Specular", "Parallax Specular"},
    {"Alpha/VertexLit", "Transparent/VertexLit"},
    {"Alpha/Diffuse", "Transparent/Diffuse"},
    {"Alpha/Glossy", "Transparent/Specular"},
    {"Alpha/Bumped", "Transparent/Bumped Diffuse"},
    {"Alpha/BumpedSpecular", "Transparent/Bumped Specular"},
    {"ParallaxBump/AlphaDiffuse", "Transparent/Parallax Diffuse"},
    {"ParallaxBump/AlphaSpecular", "Transparent/Parallax Specular"},
    {"Reflective/Glossy", "Reflective/Specular"},
    {"Reflective/Bumped", "Reflective/Bumped Diffuse"},
    {"Reflective/BumpedSpecular", "Reflective/Bumped Specular"},
    {"ParallaxBump/ReflectDiffuse", "Reflective/Parallax Diffuse"},
    {"ParallaxBump/ReflectSpecular", "Reflective/Parallax Specular"},
    {"Lightmapped/Glossy", "Legacy Shaders/Lightmapped/Specular"},
    {"Lightmapped/Bumped", "Legacy Shaders/Lightmapped/Bumped Diffuse"},
    {"Lightmapped/BumpedSpecular", "Legacy Shaders/Lightmapped/Bumped Specular"},
    {"Lightmapped/VertexLit", "Legacy Shaders/Lightmapped/VertexLit"},
    {"Lightmapped/Diffuse", "Legacy Shaders/Lightmapped/Diffuse"},
    {"Lightmapped/Specular", "Legacy Shaders/Lightmapped/Specular"},
    {"Lightmapped/Bumped Diffuse", "Legacy Shaders/Lightmapped/Bumped Diffuse"},
    {"Lightmapped/Bumped Specular", "Legacy Shaders/Lightmapped/Bumped Specular"},
    {"Diffuse Fast", "Legacy Shaders/Diffuse Fast"},
    {"Self-Illumin/Glossy", "Self-Illumin/Specular"},
    {"Self-Illumin/Bumped", "Self-Illumin/Bumped Diffuse"},
    {"Self-Illumin/BumpedSpecular", "Self-Illumin/Bumped Specular"},
    {"ParallaxBump/IlluminDiffuse", "Self-Illumin/Parallax Diffuse"},
    {"ParallaxBump/IlluminSpecular", "Self-Illumin/Parallax Specular"},
    {" DiffuseDetail", "Diffuse Detail"},
    {" Diffuse (fast)", "Legacy Shaders/Diffuse Fast"},
    {" Decal", "Decal"},
};

} // namespace

Shader* ScriptMapper::FindShader(std::string_view name) {
    if (Shader* const shader = FindByCurrentName(name)) return shader;
    const std::string_view newName = GetNewShaderName(name);
    return newName.empty() ? nullptr : FindByCurrentName(newName);
}

std::string_view ScriptMapper::GetNewShaderName(std::string_view oldName) {
    const auto renamed = std::ranges::find(kRenamedShaders, oldName, &RenamedShader::oldName);
    return renamed != std::end(kRenamedShaders) ? renamed->newName : "";
}

/// A shader that the engine keeps hidden only counts while no other has the name.
Shader* ScriptMapper::FindByCurrentName(std::string_view name) {
    Shader* found = nullptr;
    for (const auto& [pointer, shaderName] : m_Shaders.m_ObjectToName) {
        if (shaderName != name) continue;
        Shader* const shader = pointer;
        const bool isHidden = shader && (shader->GetHideFlags() & kHideAndDontSave) == kHideAndDontSave;
        if (shader && (!found || !isHidden)) found = shader;
    }
    return found;
}

template <class TransferFunction> void ScriptMapper::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Shaders, "m_Shaders");
}

IMPLEMENT_CLASS(ScriptMapper)

} // namespace Nuvak
