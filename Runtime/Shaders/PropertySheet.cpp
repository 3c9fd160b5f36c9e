#include "Runtime/Shaders/PropertySheet.h"

#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

namespace Lumora {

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
    return floats.Find(name) || vectors.Find(name) || matrices.Find(name) || textures.Find(name);
}

float PropertySheet::LookUpFloat(FastPropertyName name) const {
    if (name.IsBuiltinVector()) return LookUpVector(name).x;
    const float* const own = floats.Find(name);
    const float* const value = own ? own : GetGlobalShaderValues().sheet.floats.Find(name);
    return value ? *value : 0;
}

Vector4f PropertySheet::LookUpVector(FastPropertyName name) const {
    const Vector4f* const own = name.IsBuiltinVector() ? nullptr : vectors.Find(name);
    const Vector4f* const value = own ? own : GetGlobalShaderValues().sheet.vectors.Find(name);
    return value ? *value : Vector4f();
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

void Initialize() {
    InitBuiltinTextures();
    for (const auto& [name, texture] : GetBuiltinTextures())
        GetGlobalShaderValues().sheet.SetTexture(FastPropertyName(name), texture->GetSampledTexture());
}

void Cleanup() {
    GetGlobalShaderValues() = {};
    CleanupBuiltinTextures();
}

} // namespace Lumora
