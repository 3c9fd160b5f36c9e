#pragma once

#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Shaders/Material.h"

namespace Nuvak {

/// A material that the engine itself draws with. It is made from a built-in shader on first use, and stays.
class InternalMaterial {
public:
    explicit constexpr InternalMaterial(std::string_view shaderName) : m_ShaderName(shaderName) {}

    /// Null when the shader is missing.
    Material* Get() {
        if (!m_Material)
            if (Shader* shader = GetBuiltinResource<Shader>(m_ShaderName))
                m_Material = Material::CreateMaterial(*shader, kHideAndDontSave);
        return m_Material;
    }

    /// Sets its first pass. Null when there is nothing to draw with.
    const VertexChannelBindings* SetPass() {
        Material* material = Get();
        return material && material->GetPassCount() > 0 ? material->SetPass(0) : nullptr;
    }

private:
    std::string_view m_ShaderName;
    PPtr<Material> m_Material;
};

} // namespace Nuvak
