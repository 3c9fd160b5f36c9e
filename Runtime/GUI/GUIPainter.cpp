#include "Runtime/GUI/GUIPainter.h"

#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/GUI/TextMeshGenerator2.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

constexpr std::string_view kShaderNames[] = {"Internal-GUITextureClip.shader", "Internal-GUITextureClipText.shader",
                                             "Internal-GUITextureBlit.shader", "Internal-GUITexture.shader"};

struct GUIVertex {
    Vector3f position;
    ColorRGBA32 color;
    Vector2f uv;
};
constexpr uint32_t kChannels = ChannelMask(kChannelVertex, kChannelColor, kChannelTexCoord0);
static_assert(sizeof(GUIVertex) == GetVertexStride(kChannels));

/// False when nothing of it is left.
bool CutQuad(GUIQuad& quad, const Rectf& clip) {
    const Rectf whole = quad.rect;
    Rectf& rect = quad.rect;
    ClipRectToRect(rect, clip);
    if (!(rect.width > 0 && rect.height > 0)) return false;
    if (rect == whole) return true;
    const Vector2f perPixel = {quad.uv.width / whole.width, quad.uv.height / whole.height};
    quad.uv = {quad.uv.x + (rect.x - whole.x) * perPixel.x, quad.uv.y + (whole.MaxY() - rect.MaxY()) * perPixel.y,
               rect.width * perPixel.x, rect.height * perPixel.y};
    return true;
}

/// The edges of a border, a middle and a border. Borders that have no room lose their inner parts.
struct Thirds {
    std::array<float, 4> pixels;
    std::array<float, 4> uv;
};

Thirds CutInThirds(float start, float length, float uvStart, float uvEnd, int borderBefore, int borderAfter,
                   int textureSize) {
    auto before = static_cast<float>(borderBefore), after = static_cast<float>(borderAfter);
    if (before + after > length) {
        before = RoundToPixel(before * length / (before + after));
        after = length - before;
    }
    const float texel = std::copysign(1.0f / static_cast<float>(textureSize), uvEnd - uvStart);
    return {{start, start + before, start + length - after, start + length},
            {uvStart, uvStart + before * texel, uvEnd - after * texel, uvEnd}};
}

} // namespace

Material* GUIPainter::GetMaterial(MaterialKind kind) {
    Ref<Material>& material = m_Materials[kind];
    if (!material)
        if (Shader* const shader = GetBuiltinResource<Shader>(kShaderNames[kind]))
            material = Material::CreateMaterial(*shader, kHideAndDontSave);
    return material;
}

void GUIPainter::Begin() {
    SetupWindowPixelDrawing();
    const PixelRectangle& viewport = GetGfxDevice().GetViewport();
    const auto scale = static_cast<float>(GetScreenManager().GetScale());
    BeginInViewport(Vector2f{static_cast<float>(viewport.width), static_cast<float>(viewport.height)} / scale);
}

void GUIPainter::BeginInViewport(Vector2f size) {
    GetGfxDevice().SetProjectionMatrix(GetRectOrthoMatrix({0, size.y, size.x, -size.y}));
    SetMatrix({});
    SetPlace({}, kEverywhere);
}

void GUIPainter::SetMatrix(const Matrix4x4f& matrix) { GetGfxDevice().SetViewMatrix(matrix); }

void GUIPainter::SetPlace(Vector2f origin, const Rectf& clip) {
    m_Origin = origin;
    m_Clip = Moved(clip, -origin);
}

Rectf GUIPainter::NarrowClip(const Rectf& rect) {
    const Rectf before = m_Clip;
    ClipRectToRect(m_Clip, rect);
    return before;
}

bool GUIPainter::IsVisible(Rectf rect) const {
    ClipRectToRect(rect, m_Clip);
    return rect.width > 0 && rect.height > 0;
}

void GUIPainter::DrawGUITexture(const Rectf& rect, const Texture* texture, const Rectf& source,
                                const RectInsets& border, const ColorRGBAf& color, Material* material) {
    if (!texture) return ReportMessage("DrawGUITexture: texture is null");
    const Rectf pixels = RoundEdges(rect);
    if (!IsVisible(pixels)) return;
    if (!material) material = GetMaterial(kBrighteningMaterial);
    if (!material) return;

    const Thirds x = CutInThirds(pixels.x, pixels.width, source.x, source.MaxX(), border.left, border.right,
                                 texture->GetDataWidth());
    const Thirds y = CutInThirds(pixels.y, pixels.height, source.MaxY(), source.y, border.top, border.bottom,
                                 texture->GetDataHeight());
    std::array<GUIQuad, 9> cells;
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            cells[row * 3 + column] = {
                {x.pixels[column], y.pixels[row], x.pixels[column + 1] - x.pixels[column],
                 y.pixels[row + 1] - y.pixels[row]},
                {x.uv[column], y.uv[row + 1], x.uv[column + 1] - x.uv[column], y.uv[row] - y.uv[row + 1]}};
    DrawQuads(cells, {}, m_LargeForms.Choose(*texture), color, *material);
}

void GUIPainter::DrawPicture(const Rectf& rect, const Texture& texture, const RectInsets& border,
                             const ColorRGBAf& color) {
    DrawGUITexture(rect, &texture, kWholeTexture, border, color, GetMaterial(kBlendMaterial));
}

void GUIPainter::Fill(const Rectf& rect, const ColorRGBAf& color) {
    DrawPicture(rect, *GetBuiltinWhiteTexture(), {}, color);
}

void GUIPainter::DrawText(const Rectf& rect, const TextMeshGenerator2& text, const ColorRGBAf& color) {
    Material* const material = GetMaterial(kTextMaterial);
    const Texture* const letters = text.GetTexture();
    if (!material || !letters) return;
    DrawQuads(text.GetQuads(), text.GetAnchorPoint(rect), *letters, color, *material);
}

void GUIPainter::DrawQuads(std::span<const GUIQuad> quads, Vector2f offset, const Texture& texture,
                           const ColorRGBAf& color, Material& material) {
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const VertexChunk chunk = buffer.GetChunk(kChannels, static_cast<int>(quads.size()) * 4, 0, kChunkQuads);
    if (!chunk) return;

    // The picture lies in the lower left of the device's texture.
    const Vector2f scale = {static_cast<float>(texture.GetDataWidth()) / static_cast<float>(texture.GetGLWidth()),
                            static_cast<float>(texture.GetDataHeight()) / static_cast<float>(texture.GetGLHeight())};
    const ColorRGBA32 bytes = ColorRGBA32::FromColorRGBAf(color);
    auto* const vertices = static_cast<GUIVertex*>(chunk.vertices);
    int count = 0;
    const auto addVertex = [&](float x, float y, float s, float t) {
        vertices[count++] = {{x + m_Origin.x, y + m_Origin.y, 0}, bytes, {s * scale.x, t * scale.y}};
    };
    for (GUIQuad quad : quads) {
        auto& [rect, uv] = quad;
        rect = Moved(rect, offset);
        if (!CutQuad(quad, m_Clip)) continue;
        addVertex(rect.x, rect.y, uv.x, uv.MaxY());
        addVertex(rect.MaxX(), rect.y, uv.MaxX(), uv.MaxY());
        addVertex(rect.MaxX(), rect.MaxY(), uv.MaxX(), uv.y);
        addVertex(rect.x, rect.MaxY(), uv.x, uv.y);
    }
    buffer.ReleaseChunk(count, 0);
    if (count == 0) return;

    m_Texture->id = texture.GetTextureID();
    material.ShowTexture("_MainTex", m_Texture);
    for (int pass = 0; pass < material.GetPassCount(); ++pass)
        if (const VertexChannelBindings* const channels = material.SetPass(pass))
            buffer.DrawChunk(*channels, count / 2);
}

} // namespace Nuvak
