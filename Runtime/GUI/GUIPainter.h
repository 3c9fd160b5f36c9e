// Puts the GUI on the screen. All of it is upright rectangles with a part of a texture, so they are cut to the clip
// here, before the matrix. That is exact under any matrix, what is out of sight costs no draw, and the device needs
// neither a scissor nor a second texture.
#pragma once

#include "Runtime/GUI/LargeForms.h"
#include "Runtime/GUI/RectInsets.h"
#include "Runtime/Graphics/SampledTexture.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Scripting/Ref.h"

#include <array>
#include <memory>
#include <span>

namespace Nuvak {

class TextMeshGenerator2;
class Texture;
class Material;

/// A rectangle and the part of a texture that it shows. The lower edge of the one has the least t of the other.
struct GUIQuad {
    Rectf rect;
    Rectf uv;
};

inline constexpr Rectf kWholeTexture = {0, 0, 1, 1};

class GUIPainter {
public:
    static constexpr Rectf kEverywhere = {-1e6f, -1e6f, 2e6f, 2e6f};

    explicit GUIPainter(LargeForms& largeForms) : m_LargeForms(largeForms) {}

    enum MaterialKind {
        kBlendMaterial,
        kTextMaterial,
        kBlitMaterial,        ///< replaces what was there
        kBrighteningMaterial, ///< a half grey, half opaque colour changes nothing
        kMaterialCount,
    };
    /// Made on first use. Null without its shader.
    Material* GetMaterial(MaterialKind kind);

    /// From here on, positions are pixels from the top left of the screen.
    void Begin();
    /// The same for a viewport that is set already.
    void BeginInViewport(Vector2f size);
    void SetMatrix(const Matrix4x4f& matrix);
    /// Where positions count from, and what may be drawn to, both before the matrix.
    void SetPlace(Vector2f origin, const Rectf& clip);

    /// Answers with what RestoreClip needs.
    Rectf NarrowClip(const Rectf& rect);
    void RestoreClip(const Rectf& before) { m_Clip = before; }
    bool IsVisible(Rectf rect) const;

    /// Shows a part of a texture, on whole pixels. Its border keeps its size, and the rest is stretched. No material is
    /// the brightening one.
    void DrawGUITexture(const Rectf& rect, const Texture* texture, const Rectf& source, const RectInsets& border,
                        const ColorRGBAf& color, Material* material);
    void DrawPicture(const Rectf& rect, const Texture& texture, const RectInsets& border, const ColorRGBAf& color);
    void Fill(const Rectf& rect, const ColorRGBAf& color);
    void DrawText(const Rectf& rect, const TextMeshGenerator2& text, const ColorRGBAf& color);

private:
    void DrawQuads(std::span<const GUIQuad> quads, Vector2f offset, const Texture& texture, const ColorRGBAf& color,
                   Material& material);

    Vector2f m_Origin;
    Rectf m_Clip = kEverywhere; // counted from the origin
    LargeForms& m_LargeForms;
    std::array<Ref<Material>, kMaterialCount> m_Materials;
    std::shared_ptr<SampledTexture> m_Texture = std::make_shared<SampledTexture>(); // what the materials show
};

} // namespace Nuvak
