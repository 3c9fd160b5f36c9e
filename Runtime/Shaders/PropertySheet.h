// The values that a pass reads while it draws: one sheet for each material, one with the first values for each shader,
// and the global values that all of them see.
#pragma once

#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Vector4f.h"
#include "Runtime/Shaders/FastPropertyName.h"
#include "Runtime/Shaders/TexEnv.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace Nuvak {

class Texture;

namespace Lumora {

/// Values by name. There are few of them and they are read for every draw, so they stand in one sorted array.
template <class T> class PropertyMap {
public:
    const T* Find(FastPropertyName name) const {
        const auto entry = std::ranges::lower_bound(m_Entries, name, {}, &Entry::first);
        return entry != m_Entries.end() && entry->first == name ? &entry->second : nullptr;
    }
    T* Find(FastPropertyName name) { return const_cast<T*>(std::as_const(*this).Find(name)); }

    /// Adds an empty value for a new name.
    T& operator[](FastPropertyName name) {
        const auto entry = std::ranges::lower_bound(m_Entries, name, {}, &Entry::first);
        if (entry != m_Entries.end() && entry->first == name) return entry->second;
        return m_Entries.emplace(entry, name, T())->second;
    }

    void Clear() { m_Entries.clear(); }
    auto begin() { return m_Entries.begin(); }
    auto end() { return m_Entries.end(); }
    auto begin() const { return m_Entries.begin(); }
    auto end() const { return m_Entries.end(); }

private:
    using Entry = std::pair<FastPropertyName, T>;
    std::vector<Entry> m_Entries;
};

struct PropertySheet {
    void SetFloat(FastPropertyName name, float value);
    void SetVector(FastPropertyName name, const Vector4f& value);
    void SetMatrix(FastPropertyName name, const Matrix4x4f& value);
    /// A texture of another dimension than the property's is reported, and set all the same.
    void SetTexture(FastPropertyName name, std::shared_ptr<const SampledTexture> texture);
    bool HasProperty(FastPropertyName name) const;
    /// Each texture brings two vectors along: "_MainTex_ST" is its scale and offset, and "_MainTex_TexelSize" the size
    /// of a pixel in it, followed by its own size in pixels.
    std::optional<Vector4f> FindVector(FastPropertyName name) const;

    // What drawing with this sheet sees: the global value for a built-in name, else the sheet's own, else the global
    // one, else zero, the identity, or an environment without a texture.
    float LookUpFloat(FastPropertyName name) const;
    Vector4f LookUpVector(FastPropertyName name) const;
    const Matrix4x4f& LookUpMatrix(FastPropertyName name) const;
    const TexEnv& LookUpTexture(FastPropertyName name) const;

    PropertyMap<float> floats;
    PropertyMap<Vector4f> vectors;
    PropertyMap<Matrix4x4f> matrices;
    PropertyMap<TexEnv> textures;
};

inline ColorRGBAf ToColor(const Vector4f& v) { return {v.x, v.y, v.z, v.w}; }
inline Vector4f ToVector(const ColorRGBAf& color) { return {color.r, color.g, color.b, color.a}; }

/// What all materials see: the built-in values, such as those of the fog, and properties that a material itself lacks.
struct GlobalShaderValues {
    PropertySheet sheet;
    FogMode fogMode = kFogDisabled; ///< of the scene; a pass can have its own
};
GlobalShaderValues& GetGlobalShaderValues();
/// Shows a texture, or none, to all materials that lack the property. Its placement is reset.
TexEnv& SetGlobalTexture(const Texture* texture, FastPropertyName name);

/// Makes the built-in textures known to shaders. Runs before anything is drawn.
void Initialize();
/// Forgets all global values and textures. Runs before the device goes.
void Cleanup();

} // namespace Lumora

} // namespace Nuvak
