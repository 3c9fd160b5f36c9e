#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Graphics/Texture.h"
#include "Runtime/Shaders/Shader.h"

#include <map>
#include <optional>

namespace Nuvak {

/// The stored value of a texture property. Only animation turns a texture, so the rotation isn't stored.
struct NuvakTexEnv {
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Texture, "m_Texture");
        transfer.Transfer(placement.scale, "m_Scale");
        transfer.Transfer(placement.offset, "m_Offset");
    }

    PPtr<Texture> m_Texture;
    Lumora::TexturePlacement placement;
};

/// The stored values of a material's properties.
struct NuvakPropertySheet {
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(m_TexEnvs, "m_TexEnvs");
        transfer.Transfer(m_Floats, "m_Floats");
        transfer.Transfer(m_Colors, "m_Colors");
    }

    /// Takes over the properties that are new.
    void AddShaderDefaults(const Lumora::PropertySheet& defaults);
    /// Sets those properties of the sheet that are stored here.
    void ApplyToRuntimeSheet(Lumora::PropertySheet& sheet) const;

    std::map<FastPropertyName, NuvakTexEnv> m_TexEnvs;
    std::map<FastPropertyName, float> m_Floats;
    std::map<FastPropertyName, ColorRGBAf> m_Colors;
};

/// A shader with values for its properties. What the stored values say is laid over the shader's own first values when
/// the material is used first; setters then change both. A property that the shader doesn't declare keeps its change
/// only until the material awakes again or gets another shader.
class Material : public NamedObject {
    DECLARE_CLASS(Material, NamedObject)
public:
    /// A new material that stores all properties of the shader.
    static Material* CreateMaterial(Shader& shader, int hideFlags = kHideNothing);
    static Material* CreateCopy(const Material& source, int hideFlags = kHideNothing);
    /// The renderer's own copy: this material itself when it is that already.
    Material* InstantiateForRenderer(int rendererID);
    /// Without a shader. Stands in for missing materials.
    static Material& GetHiddenDefaultMaterial();

    /// The default shader when there is none.
    Shader& GetShader() const;
    void SetShader(Shader* shader);
    /// Null unless the material's own shader names one.
    const std::string* GetShaderDependency(std::string_view name) const;
    int GetRenderQueue() const { return GetShader().GetIntShader().renderQueue; }

    int GetPassCount() const;
    /// Makes the device ready to draw with a pass of the shader's first subshader. The vertex channels to draw with,
    /// null when there is nothing to draw.
    const VertexChannelBindings* SetPass(int pass) { return SetPassWithShader(pass, GetShader(), 0); }
    const VertexChannelBindings* SetPassWithShader(int pass, Shader& shader, int subShader);
    const VertexChannelBindings* ApplyPass(const Lumora::Pass& pass) { return pass.ApplyPass(GetSheet()); }

    // A property that doesn't exist reads as zero, or no texture.
    bool HasProperty(FastPropertyName name) { return GetSheet().HasProperty(name); }
    float GetFloat(FastPropertyName name);
    void SetFloat(FastPropertyName name, float value);
    ColorRGBAf GetColor(FastPropertyName name);
    void SetColor(FastPropertyName name, const ColorRGBAf& color);
    Checked<Texture> GetTexture(FastPropertyName name) const;
    void SetTexture(FastPropertyName name, Texture* texture);
    /// What no texture object shares, such as its padded copy. It isn't stored.
    void ShowTexture(FastPropertyName name, std::shared_ptr<const SampledTexture> texture) {
        GetSheet().SetTexture(name, std::move(texture));
    }
    void SetTextureScale(FastPropertyName name, Vector2f scale);
    void SetTextureOffset(FastPropertyName name, Vector2f offset);
    void SetTextureRotation(FastPropertyName name, float degrees);
    void CopyPropertiesFromMaterial(Material* source);

    // The same for the two properties that nearly every shader has.
    ColorRGBAf GetColor() { return GetColor("_Color"); }
    void SetColor(const ColorRGBAf& color) { SetColor("_Color", color); }
    Checked<Texture> GetMainTex() const { return GetTexture("_MainTex"); }
    void SetMainTex(Texture* texture) { SetTexture("_MainTex", texture); }
    void SetMainTexScale(Vector2f scale) { SetTextureScale("_MainTex", scale); }
    void SetMainTexOffset(Vector2f offset) { SetTextureOffset("_MainTex", offset); }

    // For animation.
    void SetColorComponent(FastPropertyName name, int component, float value);
    /// Components 0 and 1 are the scale, 2 and 3 the offset.
    void SetTextureScaleOffsetComponent(FastPropertyName name, int component, float value);

    void Awake(AwakeMode mode) override;
    void ResetToDefaults() override;

private:
    /// The shader's own first values.
    const Lumora::PropertySheet& GetDefaults() const { return GetShader().GetIntShader().defaults; }
    Lumora::PropertySheet& GetSheet();
    template <class Change> void ChangePlacement(FastPropertyName name, Change change);

    PPtr<Shader> m_Shader;
    NuvakPropertySheet m_SavedProperties;
    std::optional<Lumora::PropertySheet> m_Sheet; // what passes read; none until it's needed
    int m_OwnerID = 0;                            // the renderer that it was copied for
};

} // namespace Nuvak
