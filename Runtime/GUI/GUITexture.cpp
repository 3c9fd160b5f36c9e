#include "Runtime/GUI/GUITexture.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/GUI/GUIState.h"

namespace Nuvak {

void GUITexture::SetTexture(Texture* texture) { m_Texture = texture; }

Rectf GUITexture::GetScreenRect(const Rectf& cameraRect) const {
    const Vector3f middle = GetComponent<Transform>()->GetPosition(), size = GetComponent<Transform>()->GetLossyScale();
    return {m_PixelInset.x + (middle.x - size.x / 2) * cameraRect.width,
            m_PixelInset.y + (middle.y - size.y / 2) * cameraRect.height,
            m_PixelInset.width + size.x * cameraRect.width, m_PixelInset.height + size.y * cameraRect.height};
}

void GUITexture::Render(const Rectf& cameraRect) {
    const Texture* const texture = m_Texture;
    if (!texture) return;
    Rectf rect = RoundEdges(GetScreenRect(cameraRect));
    rect.y = cameraRect.height - rect.MaxY(); // the painter counts from the top

    GUIPainter& painter = GetGUIState().painter;
    painter.BeginInViewport(GetSize(cameraRect));
    painter.DrawGUITexture(rect, texture, kWholeTexture, m_Border, m_Color, nullptr);
}

template <class TransferFunction> void GUITexture::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Texture, "m_Texture", kMainField);
    transfer.Transfer(m_Color, "m_Color", kMainField);
    transfer.Transfer(m_PixelInset, "m_PixelInset");
    transfer.Transfer(m_Border.left, "m_LeftBorder");
    transfer.Transfer(m_Border.right, "m_RightBorder");
    transfer.Transfer(m_Border.top, "m_TopBorder");
    transfer.Transfer(m_Border.bottom, "m_BottomBorder");
}

IMPLEMENT_CLASS(GUITexture)

} // namespace Nuvak
