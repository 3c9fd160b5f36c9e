// Texts of the GUI's controls, laid out once and kept while they are used. Lines follow each other downwards from an
// anchor point, and start, end or have their middle there. It is the right one where a text is wrapped or has a
// cursor; texts that are objects have TextMeshBuilder, which measures by other rules.
#pragma once

#include "Runtime/GUI/GUIPainter.h"
#include "Runtime/Graphics/Texture.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace Nuvak {

class Font;

struct TextLayoutSettings {
    Vector2f alignment = {}; ///< 0, 0.5 or 1 each, from the upper left
    float wrapWidth = 0;     ///< 0 for lines of any length
    float tabSize = 16;
    int fontSize = 0, fontStyle = 0; ///< no font of this platform can follow them
    int scale = 1;                   ///< the screen's, whose letters stand on whole pixels of the window

    bool operator==(const TextLayoutSettings&) const = default;
};

class TextMeshGenerator2 {
public:
    /// Characters behind these are left out.
    static constexpr size_t kMaxLength = 16382;

    void Generate(std::string_view text, const Font& font, const TextLayoutSettings& settings);
    bool Matches(std::string_view text, const Font& font, const TextLayoutSettings& settings) const;

    Vector2f GetSize() const { return m_Size; }
    /// One for each character, from the anchor point. Those of blanks have no size.
    std::span<const GUIQuad> GetQuads() const { return m_Quads; }
    const Texture* GetTexture() const { return m_Texture; }

    // For the text inside a rectangle.
    Vector2f GetAnchorPoint(const Rectf& rect) const;
    Vector2f GetCursorPosition(const Rectf& rect, int index) const;
    int GetCursorIndex(const Rectf& rect, Vector2f point) const;

private:
    class LineBreaker;

    std::string m_Text;
    int m_FontID = 0;
    TextLayoutSettings m_Settings;

    Ref<Texture> m_Texture;
    float m_LineHeight = 0;
    Vector2f m_Size;
    std::u32string m_Characters;
    std::vector<GUIQuad> m_Quads;
    std::vector<Vector2f> m_CursorPositions; // before each character and behind the last
};

class TextMeshCache {
public:
    /// Valid until the next frame.
    const TextMeshGenerator2& Get(std::string_view text, const Font& font, const TextLayoutSettings& settings);
    /// Once a frame: forgets the texts that the last frames didn't use.
    void PurgeStaleTexts();
    size_t GetCount() const { return m_Entries.size(); }

private:
    struct Entry {
        TextMeshGenerator2 generator;
        int unusedFrames = 0;
    };
    using Entries = std::unordered_multimap<size_t, Entry>; // by the hash of the text

    Entries m_Entries;
    std::vector<Entries::node_type> m_Spares; // a clock, whose text is new in each frame, lives on their memory
};

} // namespace Nuvak
