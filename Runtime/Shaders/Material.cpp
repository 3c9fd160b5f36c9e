#include "Runtime/Shaders/Material.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

using namespace Lumora;

namespace {

template <class Map> auto* Find(Map& map, FastPropertyName name) {
    const auto entry = map.find(name);
    return entry != map.end() ? &entry->second : nullptr;
}

/// The stored value that a setter changes. A property of the shader gets one now, any other has none.
template <class Map, class T> auto* FindOrAdd(Map& saved, const PropertyMap<T>& defaults, FastPropertyName name) {
    auto* const value = Find(saved, name);
    return value || !defaults.Find(name) ? value : &saved[name];
}

std::shared_ptr<const SampledTexture> GetSampled(const Texture* texture) {
    return texture ? texture->GetSampledTexture() : nullptr;
}

} // namespace

void NuvakPropertySheet::AddShaderDefaults(const PropertySheet& defaults) {
    for (const auto& [name, value] : defaults.floats) m_Floats.try_emplace(name, value);
    for (const auto& [name, value] : defaults.vectors) m_Colors.try_emplace(name, ToColor(value));
    for (const auto& [name, environment] : defaults.textures) m_TexEnvs.try_emplace(name);
}

void NuvakPropertySheet::ApplyToRuntimeSheet(PropertySheet& sheet) const {
    for (auto& [name, value] : sheet.floats)
        if (const float* const saved = Find(m_Floats, name)) value = *saved;
    for (auto& [name, value] : sheet.vectors)
        if (const ColorRGBAf* const saved = Find(m_Colors, name)) value = ToVector(*saved);
    for (auto& [name, environment] : sheet.textures)
        if (const NuvakTexEnv* const saved = Find(m_TexEnvs, name)) {
            sheet.SetTexture(name, GetSampled(saved->m_Texture));
            environment.SetPlacement(saved->placement);
        }
}

Material* Material::CreateMaterial(Shader& shader, int hideFlags) {
    auto* const material = CreateObject<Material>();
    material->SetHideFlags(hideFlags);
    material->SetShader(&shader);
    material->SetName(shader.GetName());
    material->Awake(kAwakeInstantiated);
    return material;
}

Material* Material::CreateCopy(const Material& source, int hideFlags) {
    auto* const copy = CreateObject<Material>();
    copy->SetHideFlags(hideFlags);
    copy->SetName(source.GetName());
    copy->m_Shader = source.m_Shader;
    copy->m_SavedProperties = source.m_SavedProperties;
    copy->Awake(kAwakeInstantiated);
    return copy;
}

Material* Material::InstantiateForRenderer(int rendererID) {
    if (m_OwnerID == rendererID) return this;
    Material* const copy = CreateCopy(*this);
    copy->SetName(std::string(GetName()) + " (Instance)");
    copy->m_Sheet = m_Sheet;
    copy->m_OwnerID = rendererID;
    return copy;
}

Material& Material::GetHiddenDefaultMaterial() {
    static PPtr<Material> material;
    if (!material) {
        material = CreateObject<Material>();
        material->SetHideFlags(kHideAndDontSave);
    }
    return *material;
}

Shader& Material::GetShader() const {
    Shader* const shader = m_Shader;
    return shader ? *shader : Shader::GetDefault();
}

void Material::SetShader(Shader* shader) {
    m_Shader = shader;
    m_SavedProperties.AddShaderDefaults(GetDefaults());
    m_Sheet.reset();
}

const std::string* Material::GetShaderDependency(std::string_view name) const {
    Shader* const shader = m_Shader;
    return shader ? shader->GetIntShader().GetDependency(name) : nullptr;
}

int Material::GetPassCount() const {
    return static_cast<int>(GetShader().GetIntShader().subShaders[0].usablePassCount);
}

const VertexChannelBindings* Material::SetPassWithShader(int pass, Shader& shader, int subShader) {
    const auto passes = shader.GetIntShader().subShaders[static_cast<size_t>(subShader)].UsablePasses();
    return passes[static_cast<size_t>(pass)]->ApplyPass(GetSheet());
}

PropertySheet& Material::GetSheet() {
    if (!m_Sheet) {
        m_Sheet = GetDefaults();
        m_SavedProperties.ApplyToRuntimeSheet(*m_Sheet);
    }
    return *m_Sheet;
}

float Material::GetFloat(FastPropertyName name) {
    const float* const value = GetSheet().floats.Find(name);
    return value ? *value : 0;
}

void Material::SetFloat(FastPropertyName name, float value) {
    if (float* const saved = FindOrAdd(m_SavedProperties.m_Floats, GetDefaults().floats, name)) *saved = value;
    GetSheet().SetFloat(name, value);
}

ColorRGBAf Material::GetColor(FastPropertyName name) {
    return ToColor(GetSheet().FindVector(name).value_or(Vector4f()));
}

void Material::SetColor(FastPropertyName name, const ColorRGBAf& color) {
    if (ColorRGBAf* const saved = FindOrAdd(m_SavedProperties.m_Colors, GetDefaults().vectors, name)) *saved = color;
    GetSheet().SetVector(name, ToVector(color));
}

void Material::SetColorComponent(FastPropertyName name, int component, float value) {
    ColorRGBAf color = GetColor(name);
    float* const channels[] = {&color.r, &color.g, &color.b, &color.a};
    *channels[component] = value;
    SetColor(name, color);
}

Checked<Texture> Material::GetTexture(FastPropertyName name) const {
    const NuvakTexEnv* const saved = Find(m_SavedProperties.m_TexEnvs, name);
    return saved ? saved->m_Texture.Get() : nullptr;
}

void Material::SetTexture(FastPropertyName name, Texture* texture) {
    if (NuvakTexEnv* const saved = FindOrAdd(m_SavedProperties.m_TexEnvs, GetDefaults().textures, name))
        saved->m_Texture = texture;
    GetSheet().SetTexture(name, GetSampled(texture));
}

template <class Change> void Material::ChangePlacement(FastPropertyName name, Change change) {
    if (NuvakTexEnv* const saved = FindOrAdd(m_SavedProperties.m_TexEnvs, GetDefaults().textures, name))
        change(saved->placement);
    TexEnv& environment = GetSheet().textures[name];
    TexturePlacement placement = environment.GetPlacement();
    change(placement);
    environment.SetPlacement(placement);
    // A script may have set the vector that goes with it, which then hides the placement.
    if (Vector4f* const vector = GetSheet().vectors.Find(FastPropertyName(name.GetName() + "_ST")))
        *vector = {placement.scale.x, placement.scale.y, placement.offset.x, placement.offset.y};
}

void Material::SetTextureScale(FastPropertyName name, Vector2f scale) {
    ChangePlacement(name, [&](TexturePlacement& placement) { placement.scale = scale; });
}

void Material::SetTextureOffset(FastPropertyName name, Vector2f offset) {
    ChangePlacement(name, [&](TexturePlacement& placement) { placement.offset = offset; });
}

void Material::SetTextureRotation(FastPropertyName name, float degrees) {
    ChangePlacement(name, [&](TexturePlacement& placement) { placement.rotation = degrees; });
}

void Material::SetTextureScaleOffsetComponent(FastPropertyName name, int component, float value) {
    ChangePlacement(name, [&](TexturePlacement& placement) {
        Vector2f& changed = component < 2 ? placement.scale : placement.offset;
        (component % 2 == 0 ? changed.x : changed.y) = value;
    });
}

void Material::CopyPropertiesFromMaterial(Material* source) {
    if (!source) {
        ReportMessage("Trying to copy properties from null material.");
        return;
    }
    m_SavedProperties = source->m_SavedProperties;
    m_Sheet = source->GetSheet();
}

void Material::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_Sheet.reset();
}

void Material::ResetToDefaults() {
    Super::ResetToDefaults();
    m_SavedProperties = {};
    m_Sheet.reset();
}

template <class TransferFunction> void Material::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Shader, "m_Shader", kKeepWhenCopied);
    transfer.Transfer(m_SavedProperties, "m_SavedProperties");
}

IMPLEMENT_CLASS(Material)

} // namespace Nuvak
