#include "Runtime/Camera/Flare.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Camera/CameraSpace.h"
#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/Camera/RenderSettings.h"

namespace Nuvak {

namespace {

/// Of a grid that begins with the cell `first` and is read row by row.
Rectf GetCell(const Rectf& first, uint32_t columns, uint32_t index) {
    return {first.x + static_cast<float>(index % columns) * first.width,
            first.y + static_cast<float>(index / columns) * first.height, first.width, first.height};
}

ColorRGBA32 GetColor(const FlareElement& element, float brightness, const ColorRGBAf& lightColor) {
    if (!element.m_UseLightColor) return ColorRGBA32::FromColorRGBAf(element.m_Color * brightness);
    return ColorRGBA32::FromColorRGBAf(element.m_Color * lightColor * (element.m_Fade ? brightness : 1));
}

} // namespace

Rectf Flare::GetImageRect(uint32_t index) const {
    const Texture* texture = m_FlareTexture;
    const Vector2f margin = texture ? texture->GetTexelSize() * 0.5f : Vector2f::kZero;
    const auto inset = [&](const Rectf& cell) {
        return Rectf{cell.x + margin.x, cell.y + margin.y, cell.width - 2 * margin.x, cell.height - 2 * margin.y};
    };
    constexpr Rectf kUpperHalf = {0, 0, 1, 0.5f}, kMedium = {0, 0.5f, 0.5f, 0.25f},
                    kSmall = {0.5f, 0.5f, 0.25f, 0.125f};

    if (m_TextureLayout == kOneLargeFourSmall) return inset(index == 0 ? kUpperHalf : GetCell(kMedium, 2, index - 1));
    if (m_TextureLayout == kOneLargeTwoMediumEightSmall) {
        if (index >= 3) return inset(GetCell(kSmall, 2, index - 3));
        const Rectf cell = index == 0 ? kUpperHalf : GetCell(kMedium, 1, index - 1);
        return {cell.x, cell.y, cell.width - margin.x, cell.height - margin.y};
    }
    const auto columns = static_cast<uint32_t>(std::max(m_TextureLayout, 2) - 1);
    const float side = 1 / static_cast<float>(columns);
    return inset(GetCell({0, 0, side, side}, columns, index));
}

void Flare::Draw(const Vector3f& source, float brightness, const ColorRGBAf& lightColor,
                 const VertexChannelBindings& channels) const {
    if (m_UseFog) brightness *= 1 - GetRenderSettings().GetFogAmount(source.z);
    const Vector2f fromMiddle = {source.x, source.y};
    const Vector2f line = fromMiddle.LengthSquared() > 1e-5f ? fromMiddle / fromMiddle.Length() : Vector2f{1, 0};

    const auto write = [&](ColoredVertex* next) {
        for (const FlareElement& element : m_Elements) {
            const float extent = element.m_Size * 0.01f * source.z * (element.m_Zoom ? brightness : 1);
            const Vector2f corner = (element.m_Rotate ? line * 1.4f : Vector2f::kOne) * extent;
            const Vector2f center = fromMiddle * (1 - element.m_Position);
            const ColorRGBA32 color = GetColor(element, brightness, lightColor);
            const Rectf image = GetImageRect(element.m_ImageIndex);
            const auto add = [&](float x, float y, float u, float fromTop) {
                *next++ = {{center.x + x, center.y + y, source.z}, color, {u, 1 - fromTop}};
            };
            add(-corner.x, -corner.y, image.MaxX(), image.y);
            add(corner.y, -corner.x, image.x, image.y);
            add(corner.x, corner.y, image.x, image.MaxY());
            add(-corner.y, corner.x, image.MaxX(), image.MaxY());
        }
    };
    DrawInCameraSpace<ColoredVertex>(kChunkQuads, 4 * m_Elements.size(), 2 * m_Elements.size(), channels, write);
}

template <class TransferFunction> void FlareElement::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_ImageIndex, "m_ImageIndex");
    transfer.Transfer(m_Position, "m_Position");
    transfer.Transfer(m_Size, "m_Size");
    transfer.Transfer(m_Color, "m_Color");
    transfer.Transfer(m_UseLightColor, "m_UseLightColor");
    transfer.Transfer(m_Rotate, "m_Rotate");
    transfer.Transfer(m_Zoom, "m_Zoom");
    transfer.Transfer(m_Fade, "m_Fade");
}

template <class TransferFunction> void Flare::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_FlareTexture, "m_FlareTexture");
    transfer.Transfer(m_TextureLayout, "m_TextureLayout");
    transfer.Transfer(m_Elements, "m_Elements");
    transfer.Transfer(m_UseFog, "m_UseFog");
}

IMPLEMENT_CLASS(Flare)

} // namespace Nuvak
