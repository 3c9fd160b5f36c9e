#include "Runtime/Shaders/PropertySheet.h"

#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

namespace Lumora {

void PropertySheet::SetFloat(FastPropertyName name, float value) { floats[name] = value; }
void PropertySheet::SetVector(FastPropertyName name, const Vector4f& value) { vectors[name] = value; }
void PropertySheet::SetMatrix(FastPropertyName name, const Matrix4x4f& value) { matrices[name] = value; }

void PropertySheet::SetTexture(FastPropertyName name, std::shared_ptr<const SampledTexture> texture) {
    constexpr const char* kDimensionNames[] = {"NONE", "1D", "2D", "3D", "cubemap", "any"};
    TexEnv& environment = textures[name];
    const TextureDimension declared = environment.GetDeclaredDimension();
    if (texture && declared != kTextureDimensionAny && declared != texture->dimension)
        ReportMessage(FormatString("Error assigning %s texture to %s texture property '%s': Dimensions must match",
                                   kDimensionNames[texture->dimension], kDimensionNames[declared],
                                   name.GetName().c_str()));
    environment.SetTexture(std::move(texture));
}

bool PropertySheet::HasProperty(FastPropertyName name) const {
    return floats.Find(name) || matrices.Find(name) || textures.Find(name) || FindVector(name);
}

std::optional<Vector4f> PropertySheet::FindVector(FastPropertyName name) const {
    if (const Vector4f* const value = vectors.Find(name)) return *value;

    const std::string_view text = name.GetName();
    const auto findTexture = [&](std::string_view suffix) -> const TexEnv* {
        if (!text.ends_with(suffix)) return nullptr;
        return textures.Find(FastPropertyName(text.substr(0, text.size() - suffix.size())));
    };
    if (const TexEnv* const environment = findTexture("_ST")) {
        const TexturePlacement& placement = environment->GetPlacement();
        return Vector4f{placement.scale.x, placement.scale.y, placement.offset.x, placement.offset.y};
    }
    if (const TexEnv* const environment = findTexture("_TexelSize")) {
        const SampledTexture texture = environment->GetTexture() ? *environment->GetTexture() : SampledTexture();
        const auto width = static_cast<float>(texture.width), height = static_cast<float>(texture.height);
        return Vector4f{1 / width, 1 / height, width, height};
    }
    return std::nullopt;
}

float PropertySheet::LookUpFloat(FastPropertyName name) const {
    if (name.IsBuiltinVector()) return LookUpVector(name).x;
    const float* const own = floats.Find(name);
    const float* const value = own ? own : GetGlobalShaderValues().sheet.floats.Find(name);
    return value ? *value : 0;
}

Vector4f PropertySheet::LookUpVector(FastPropertyName name) const {
    if (!name.IsBuiltinVector())
        if (const std::optional<Vector4f> own = FindVector(name)) return *own;
    return GetGlobalShaderValues().sheet.FindVector(name).value_or(Vector4f());
}

const Matrix4x4f& PropertySheet::LookUpMatrix(FastPropertyName name) const {
    static const Matrix4x4f identity;
    const Matrix4x4f* const own = name.IsBuiltinMatrix() ? nullptr : matrices.Find(name);
    const Matrix4x4f* const value = own ? own : GetGlobalShaderValues().sheet.matrices.Find(name);
    return value ? *value : identity;
}

const TexEnv& PropertySheet::LookUpTexture(FastPropertyName name) const {
    static const TexEnv none;
    const PropertyMap<TexEnv>& global = GetGlobalShaderValues().sheet.textures;
    const auto hasTexture = [](const TexEnv* environment) { return environment && environment->GetTexture(); };

    const TexEnv* const own = name.IsBuiltinTexture() ? nullptr : textures.Find(name);
    if (hasTexture(own)) return *own;
    for (const FastPropertyName globalName : {own ? own->defaultTexture : name, name})
        if (const TexEnv* const environment = global.Find(globalName); hasTexture(environment)) return *environment;
    return none;
}

GlobalShaderValues& GetGlobalShaderValues() {
    static GlobalShaderValues values;
    return values;
}

TexEnv& SetGlobalTexture(const Texture* texture, FastPropertyName name) {
    TexEnv& environment = GetGlobalShaderValues().sheet.textures[name];
    environment.SetTexture(texture ? texture->GetSampledTexture() : nullptr);
    environment.SetPlacement({});
    return environment;
}

void Initialize() {
    InitBuiltinTextures();
    for (const auto& [name, texture] : GetBuiltinTextures()) SetGlobalTexture(texture, FastPropertyName(name));
}

void Cleanup() {
    GetGlobalShaderValues() = {};
    CleanupBuiltinTextures();
}

} // namespace Lumora

} // namespace Nuvak
