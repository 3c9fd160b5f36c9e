#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Text/TextMeshBuilder.h"

namespace Nuvak {

/// A text that stands in the scene, drawn by the MeshRenderer beside it. It is laid out when it or any font awakes.
class TextMesh : public Component {
    DECLARE_CLASS(TextMesh, Component)
public:
    /// The built-in one when it names none.
    Checked<Font> GetFont() const;
    const Mesh& GetMesh() const { return m_Mesh; }
    /// Lays the text out anew, and hands it to the renderer.
    void ApplyToMesh();

    void Awake(AwakeMode mode) override;

private:
    TextMeshBuilder MakeBuilder(Font& font) const;

    std::string m_Text;
    float m_OffsetZ = 0;
    float m_CharacterSize = 1;
    float m_LineSpacing = 1;
    TextAnchor m_Anchor = TextAnchor::UpperLeft;
    TextAlignment m_Alignment = TextAlignment::Left;
    float m_TabSize = 4; // in spaces
    int m_FontSize = 0;
    int m_FontStyle = 0;
    PPtr<Font> m_Font;

    Mesh m_Mesh; // has no instance ID: nobody else can find it
};

} // namespace Nuvak
