#pragma once

#include "Runtime/GfxDevice/TextureStage.h"
#include "Runtime/Graphics/SampledTexture.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Shaders/FastPropertyName.h"

#include <memory>

namespace Nuvak {

namespace Lumora {

/// How a texture lies on the surface. It is turned about the pivot, counter-clockwise in degrees.
struct TexturePlacement {
    Vector2f scale = {1, 1};
    Vector2f offset = {0, 0};
    Vector2f pivot = {0, 0};
    float rotation = 0;
};

/// The value of a texture property: a texture, or none, with its placement.
class TexEnv {
public:
    explicit TexEnv(TextureDimension declaredDimension = kTextureDimensionAny)
        : m_DeclaredDimension(declaredDimension) {}

    void SetTexture(std::shared_ptr<const SampledTexture> texture) { m_Texture = std::move(texture); }
    /// Null when there is none, or no longer.
    const SampledTexture* GetTexture() const { return m_Texture && m_Texture->id != 0 ? m_Texture.get() : nullptr; }

    /// The dimension that textures must have.
    TextureDimension GetDeclaredDimension() const { return m_DeclaredDimension; }

    const TexturePlacement& GetPlacement() const { return m_Placement; }
    void SetPlacement(const TexturePlacement& placement);
    /// Maps the coordinates in place of a placement.
    void SetMatrix(const Matrix4x4f& matrix);
    /// Null while it leaves the coordinates as they are.
    const Matrix4x4f* GetMatrix() const { return m_IsIdentity ? nullptr : &m_Matrix; }

    FastPropertyName defaultTexture; // shown where there is no texture
    FastPropertyName matrixProperty; // when set, has the matrix
    TexGenMode texGen = kTexGenDisabled;

private:
    std::shared_ptr<const SampledTexture> m_Texture;
    TextureDimension m_DeclaredDimension;
    TexturePlacement m_Placement;
    Matrix4x4f m_Matrix; // of the placement, unless set
    bool m_IsIdentity = true;
};

} // namespace Lumora

} // namespace Nuvak
