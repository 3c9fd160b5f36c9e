// Lays a text out as one quad for each letter. Lines run towards +x and follow each other towards -y. It is the right
// one for texts that are objects, as TextMesh and GUIText; those of the GUI's controls have TextMeshGenerator2.
#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/Math/Vector2f.h"

#include <span>
#include <string_view>
#include <vector>

namespace Nuvak {

class Font;

/// Where a line stands among longer ones.
enum class TextAlignment : int16_t { Left, Center, Right };

/// The point of the whole text that lies at the origin.
enum class TextAnchor : int16_t {
    UpperLeft,
    UpperCenter,
    UpperRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    LowerLeft,
    LowerCenter,
    LowerRight,
};

struct TextVertex {
    Vector3f position;
    Vector2f uv;
};

class TextMeshBuilder {
public:
    /// Every character has its vertices, also one that shows nothing; only letters have indices.
    static constexpr size_t kVerticesPerCharacter = 4, kIndicesPerCharacter = 6;
    /// As many as 16-bit indices reach. Longer texts are cut.
    static constexpr size_t kMaxLength = 16383;

    float offsetZ = 0;
    TextAlignment alignment = TextAlignment::Left;
    TextAnchor anchor = TextAnchor::UpperLeft;
    float characterSize = 1;
    float lineSpacing = 1;     ///< a factor on the font's
    float tabWidth = 0;        ///< from one stop to the next; without one, tabs don't move the pen
    bool pixelCorrect = false; ///< puts the letters on whole numbers, unless they are those of a grid font
    int fontSize = 0;
    uint32_t fontStyle = 0;

    /// Null for the built-in font.
    void SetFont(const Font* font) { m_Font = font; }
    /// Null, with a report, when it should be the built-in one and that is missing. Nothing is laid out then.
    const Font* GetFont() const;
    /// Text that isn't UTF-8 becomes empty.
    void SetText(std::string_view text);
    /// In 16-bit characters.
    size_t GetLength() const { return m_Text.size(); }

    AABB GetBounds() const;

    struct Filled {
        size_t vertexCount = 0, indexCount = 0;
        AABB bounds;
    };
    /// Needs room for the vertices and indices of every character.
    Filled FillMesh(std::span<TextVertex> vertices, std::span<uint16_t> indices) const;

private:
    struct Line {
        float width;
        size_t next; ///< where the following line begins
    };
    struct Block {
        float left, top, width, height;
    };

    Line GetLineWidth(const Font& font, size_t start) const;
    float GetLineHeight(const Font& font) const;
    float NextTabStop(float x) const;
    Block MeasureBlock(const Font& font) const;
    AABB GetBounds(const Block& block) const;

    std::vector<uint16_t> m_Text;
    const Font* m_Font = nullptr;
};

} // namespace Nuvak
