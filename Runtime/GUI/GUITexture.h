#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/GUI/GUIElement.h"
#include "Runtime/GUI/RectInsets.h"
#include "Runtime/Math/Color.h"

namespace Nuvak {

class Texture;

/// A picture over a camera's. Its transform gives its middle and its size in shares of that; the inset adds pixels.
class GUITexture : public GUIElement {
    DECLARE_CLASS(GUITexture, GUIElement)
public:
    void SetTexture(Texture* texture);
    void SetColor(const ColorRGBAf& color) { m_Color = color; }
    void SetPixelInset(const Rectf& inset) { m_PixelInset = inset; }

    void Render(const Rectf& cameraRect) override;
    Rectf GetScreenRect(const Rectf& cameraRect) const override;

private:
    PPtr<Texture> m_Texture;
    ColorRGBAf m_Color = {0.5f, 0.5f, 0.5f, 0.5f}; // shows the picture as it is
    Rectf m_PixelInset;
    RectInsets m_Border;
};

} // namespace Nuvak
