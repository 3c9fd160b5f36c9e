#include "Runtime/GUI/GUIText.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/GUI/GUIState.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

// Of a text that is scaled with the picture.
static constexpr float kUnitsPerFontPixel = 0.1f;
static constexpr float kPictureSharePerUnit = 0.05f;

std::pair<Font*, Material*> GUIText::GetFontAndMaterial() const {
    Font* const font = m_Font;
    Material* material = m_Material;
    if (font && !material) material = font->GetDefaultMaterial();
    if (font && material) return {font, material};

    Font* const builtin = GetBuiltinResource<Font>("Arial.ttf");
    Material* builtinMaterial = nullptr;
    if (builtin) builtinMaterial = builtin->GetDefaultMaterial();
    if (builtinMaterial) return {font ? font : builtin, material ? material : builtinMaterial};
    ReportMessage(builtin ? "Couldn't load default font material!" : "Couldn't load default font!");
    return {};
}

void GUIText::SetupTextMesh(const Font& font) const {
    m_Builder.SetFont(&font);
    m_Builder.SetText(m_Text);
    m_Builder.alignment = m_Alignment;
    m_Builder.anchor = m_Anchor;
    m_Builder.characterSize = m_PixelCorrect || font.IsGridFont() ? 1 : kUnitsPerFontPixel;
    m_Builder.lineSpacing = m_LineSpacing;
    m_Builder.tabWidth = m_TabSize * font.GetSpaceWidth();
    m_Builder.pixelCorrect = m_PixelCorrect;
    m_Builder.fontSize = m_FontSize;
    m_Builder.fontStyle = static_cast<uint32_t>(m_FontStyle);
}

Matrix4x4f GUIText::GetPlacement(const Font& font, const Rectf& cameraRect) const {
    const Vector3f share = GetComponent<Transform>()->GetPosition(),
                   size = GetComponent<Transform>()->GetLossyScale() * kPictureSharePerUnit;
    Vector2f origin = m_PixelOffset + Vector2f{share.x * cameraRect.width, share.y * cameraRect.height};
    Vector2f scale = {size.x * cameraRect.width, size.y * cameraRect.height};
    if (m_PixelCorrect) {
        origin = RoundToPixel(origin);
        scale = Vector2f::kOne / font.GetGridFontScale();
    }
    return Matrix4x4f().SetTRS({origin.x, origin.y, 0}, {}, {scale.x, scale.y, 1});
}

void GUIText::Render(const Rectf& cameraRect) {
    if (m_Text.empty()) return;
    const auto [font, material] = GetFontAndMaterial();
    if (!font) return;
    // A large window has larger letters, which lie in a texture of their own.
    Texture* const texture = font->GetTexture();
    const bool showsLetters = texture && material->GetMainTex() == texture;
    const Font& letters = showsLetters ? GetGUIState().largeForms.Choose(*font) : *font;
    const float scale = &letters == font ? 1 : 1 / static_cast<float>(GetScreenManager().GetScale());
    SetupTextMesh(letters);

    GfxDevice& device = GetGfxDevice();
    DynamicVBO& buffer = device.GetDynamicVBO();
    const size_t vertexRoom = m_Builder.GetLength() * TextMeshBuilder::kVerticesPerCharacter;
    const size_t indexRoom = m_Builder.GetLength() * TextMeshBuilder::kIndicesPerCharacter;
    const VertexChunk chunk =
        buffer.GetChunk(ChannelMask(kChannelVertex, kChannelTexCoord0), static_cast<int>(vertexRoom),
                        static_cast<int>(indexRoom), kChunkTriangles);
    if (!chunk) return;
    const auto filled =
        m_Builder.FillMesh({static_cast<TextVertex*>(chunk.vertices), vertexRoom}, {chunk.indices, indexRoom});
    const auto indexCount = static_cast<int>(filled.indexCount);
    buffer.ReleaseChunk(static_cast<int>(filled.vertexCount), indexCount);

    device.SetProjectionMatrix(GetRectOrthoMatrix(MakeRect({}, GetSize(cameraRect))));
    device.SetViewMatrix(GetPlacement(*font, cameraRect).Scale({scale, scale, 1}));
    if (&letters != font) material->ShowTexture("_MainTex", letters.GetTexture()->GetSampledTexture());
    for (int pass = 0; pass < material->GetPassCount(); ++pass)
        if (const VertexChannelBindings* const channels = material->SetPass(pass))
            buffer.DrawChunk(*channels, indexCount / 3);
    if (&letters != font) material->ShowTexture("_MainTex", texture->GetSampledTexture());
}

Rectf GUIText::GetScreenRect(const Rectf& cameraRect) const {
    Font* const font = m_Text.empty() ? nullptr : GetFontAndMaterial().first;
    if (!font) return {};
    SetupTextMesh(*font);
    const AABB bounds = m_Builder.GetBounds();
    const Matrix4x4f placement = GetPlacement(*font, cameraRect);
    const Vector3f least = TransformPoint3x4(placement, bounds.GetMin()),
                   most = TransformPoint3x4(placement, bounds.GetMax());
    return {least.x, least.y, most.x - least.x, most.y - least.y};
}

template <class TransferFunction> void GUIText::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Text, "m_Text", kMainField);
    transfer.Transfer(m_Anchor, "m_Anchor", kMainField);
    transfer.Transfer(m_Alignment, "m_Alignment", kMainField);
    transfer.Transfer(m_PixelOffset, "m_PixelOffset");
    transfer.Transfer(m_LineSpacing, "m_LineSpacing");
    transfer.Transfer(m_TabSize, "m_TabSize");
    transfer.Transfer(m_Font, "m_Font");
    transfer.Transfer(m_Material, "m_Material");
    transfer.Transfer(m_FontSize, "m_FontSize");
    transfer.Transfer(m_FontStyle, "m_FontStyle");
    transfer.Transfer(m_PixelCorrect, "m_PixelCorrect");
}

IMPLEMENT_CLASS(GUIText)

} // namespace Nuvak
