#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/GUI/GUIElement.h"
#include "Runtime/Math/Matrix4x4f.h"
#include "Runtime/Text/TextMeshBuilder.h"

namespace Nuvak {

class Material;

/// A text over a camera's picture: in its font's size and on whole pixels, or else scaled with the picture and its
/// transform.
class GUIText : public GUIElement {
    DECLARE_CLASS(GUIText, GUIElement)
public:
    const std::string& GetText() const { return m_Text; }
    void SetText(std::string_view text) { m_Text = text; }

    void Render(const Rectf& cameraRect) override;
    Rectf GetScreenRect(const Rectf& cameraRect) const override;

private:
    /// Both null, with a report, when a built-in one is needed and missing.
    std::pair<Font*, Material*> GetFontAndMaterial() const;
    void SetupTextMesh(const Font& font) const;
    /// From the units of the layout to the camera's pixels.
    Matrix4x4f GetPlacement(const Font& font, const Rectf& cameraRect) const;

    std::string m_Text;
    TextAnchor m_Anchor = TextAnchor::UpperLeft;
    TextAlignment m_Alignment = TextAlignment::Left;
    Vector2f m_PixelOffset;
    float m_LineSpacing = 1;
    float m_TabSize = 4; // in blanks
    PPtr<Font> m_Font;
    PPtr<Material> m_Material;
    int m_FontSize = 0;
    int m_FontStyle = 0;
    bool m_PixelCorrect = true;
    mutable TextMeshBuilder m_Builder; // only its memory is kept
};

} // namespace Nuvak
