#include "Runtime/GUI/TextMeshGenerator2.h"

#include "Runtime/GUI/GUIState.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Unicode.h"

#include <algorithm>

namespace Nuvak {

namespace {

constexpr int kMostUnusedFrames = 5;
constexpr size_t kMostSpares = 16;

Texture* GetLetterTexture(const Font& font) {
    if (Texture* const texture = font.GetTexture()) return texture;
    const Material* const material = font.GetDefaultMaterial();
    return material ? material->GetMainTex() : nullptr;
}

} // namespace

/// Moves a pen over the characters. When a letter passes the wrap width, its word moves to the next line.
class TextMeshGenerator2::LineBreaker {
public:
    /// `scale` is that of the font.
    LineBreaker(TextMeshGenerator2& text, const Font& font, float scale)
        : m_Text(text), m_Settings(text.m_Settings), m_Font(font), m_Steps(scale),
          m_Scale(1 / font.GetGridFontScale() / scale) {}

    /// Answers with the size of the text.
    Vector2f Run() {
        uint16_t previous = 0;
        for (const char32_t character : m_Text.m_Characters) {
            const uint16_t code = ChooseLetter(character);
            AddCharacter(code, std::exchange(previous, code));
        }
        AddCharacter('\n', previous);
        return {std::ceil(Snap(m_WidestLine)), m_Pen.y};
    }

private:
    /// To the next pixel of the window.
    float Snap(float value) const { return RoundToPixel(value * m_Steps) / m_Steps; }
    Vector2f Snap(Vector2f point) const { return {Snap(point.x), Snap(point.y)}; }

    size_t GetCount() const { return m_Text.m_Quads.size(); }
    bool Passes(float x) const { return m_Settings.wrapWidth != 0 && x > m_Settings.wrapWidth; }

    /// A letter that the font lacks still takes room, so that the user sees it and can remove it.
    uint16_t ChooseLetter(char32_t character) const {
        const auto code = static_cast<uint16_t>(character);
        return character < 0x80 || (code == character && m_Font.GetCharacterWidth(code) != 0) ? code : '?';
    }

    void AddCharacter(uint16_t character, uint16_t previous) {
        m_Text.m_CursorPositions.push_back(m_Pen);
        m_Text.m_Quads.emplace_back();
        if (character == '\n') {
            StartWord();
            BreakBeforeWord();
        } else if (character == ' ') {
            m_Pen.x += m_Font.GetCharacterWidth(' ') * m_Scale;
            StartWord();
        } else if (character == '\t')
            AddTab();
        else
            AddLetter(character, previous);
    }

    void AddTab() {
        float stop = (std::floor(m_Pen.x / m_Settings.tabSize) + 1) * m_Settings.tabSize;
        if (Passes(stop)) {
            StartWord();
            BreakBeforeWord();
            stop = m_Settings.tabSize;
        }
        m_LineWidth = m_Pen.x = stop;
        StartWord();
    }

    void AddLetter(uint16_t character, uint16_t previous) {
        Rectf box, uv;
        m_Font.GetCharacterRenderInfo(character, 0, 0, box, uv);
        const float advance = Snap(m_Font.GetCharacterWidth(character) * m_Scale);
        m_Pen.x += m_Font.FindKerningPair(previous, character) / m_Steps;

        const size_t index = GetCount() - 1;
        if (Passes(m_Pen.x + advance) && index > m_LineStart) {
            if (m_Word.start == m_LineStart) m_Word = {index, m_Pen.x, m_LineWidth}; // longer than a line
            BreakBeforeWord();
        }
        m_Text.m_Quads.back() = {
            MakeRect(Snap(m_Pen + Vector2f{box.x, -box.y} * m_Scale), Snap(Vector2f{box.width, -box.height} * m_Scale)),
            uv};
        m_LineWidth = m_Pen.x += advance;
    }

    void StartWord() { m_Word = {GetCount(), m_Pen.x, m_LineWidth}; }

    void BreakBeforeWord() {
        Move(m_LineStart, m_Word.start, {Snap(-m_Word.widthBefore * m_Settings.alignment.x), 0});
        const Vector2f way = {-Snap(m_Word.x), m_Text.m_LineHeight};
        Move(m_Word.start, GetCount(), way);
        m_Pen += way;
        m_WidestLine = std::max(m_WidestLine, m_Word.widthBefore);
        m_LineWidth = m_Pen.x;
        m_LineStart = m_Word.start;
        m_Word = {m_LineStart, 0, 0};
    }

    void Move(size_t first, size_t end, Vector2f way) {
        for (size_t i = first; i < end; ++i) {
            m_Text.m_Quads[i].rect = Moved(m_Text.m_Quads[i].rect, way);
            m_Text.m_CursorPositions[i] += way;
        }
    }

    struct Word {
        size_t start;
        float x;
        float widthBefore; ///< of its line, without the blanks between
    };

    TextMeshGenerator2& m_Text;
    const TextLayoutSettings& m_Settings;
    const Font& m_Font;
    const float m_Steps; // pixels of the window in a unit of length here
    const float m_Scale; // units of length in one of the font
    Vector2f m_Pen;
    size_t m_LineStart = 0;
    float m_LineWidth = 0; // without the blanks at its end
    float m_WidestLine = 0;
    Word m_Word = {};
};

void TextMeshGenerator2::Generate(std::string_view text, const Font& font, const TextLayoutSettings& settings) {
    if (settings.fontSize != 0 || settings.fontStyle != 0)
        ReportWarning("Font size and style overrides are only supported for dynamic fonts.");
    m_Text = text;
    m_FontID = font.GetInstanceID();
    m_Settings = settings;
    m_LineHeight = RoundToPixel(font.GetLineSpacing() / font.GetGridFontScale());
    const Font& letters = GetGUIState().largeForms.Choose(font);
    m_Texture = GetLetterTexture(letters);

    DecodeUTF8(text, m_Characters);
    if (m_Characters.size() > kMaxLength) m_Characters.resize(kMaxLength);
    m_Quads.clear();
    m_CursorPositions.clear();
    m_Size = LineBreaker(*this, letters, static_cast<float>(&letters == &font ? 1 : settings.scale)).Run();
}

bool TextMeshGenerator2::Matches(std::string_view text, const Font& font, const TextLayoutSettings& settings) const {
    return m_FontID == font.GetInstanceID() && m_Settings == settings && m_Text == text;
}

Vector2f TextMeshGenerator2::GetAnchorPoint(const Rectf& rect) const {
    const Vector2f share = m_Settings.alignment;
    return RoundToPixel({rect.x + rect.width * share.x, rect.y + (rect.height - m_Size.y) * share.y});
}

Vector2f TextMeshGenerator2::GetCursorPosition(const Rectf& rect, int index) const {
    return m_CursorPositions[std::clamp(index, 0, static_cast<int>(m_Characters.size()))] + GetAnchorPoint(rect);
}

int TextMeshGenerator2::GetCursorIndex(const Rectf& rect, Vector2f point) const {
    point -= GetAnchorPoint(rect);
    const auto isPassed = [&](const Vector2f& cursor) {
        if (cursor.y <= point.y - m_LineHeight) return true;
        const Vector2f& next = (&cursor)[1];
        return cursor.y <= point.y && next.y == cursor.y && point.x > (cursor.x + next.x) / 2;
    };
    const auto first = m_CursorPositions.begin();
    return static_cast<int>(std::partition_point(first, m_CursorPositions.end() - 1, isPassed) - first);
}

const TextMeshGenerator2& TextMeshCache::Get(std::string_view text, const Font& font,
                                             const TextLayoutSettings& settings) {
    const size_t hash = std::hash<std::string_view>()(text);
    const auto [first, end] = m_Entries.equal_range(hash);
    auto entry =
        std::find_if(first, end, [&](auto& other) { return other.second.generator.Matches(text, font, settings); });
    if (entry == end) {
        if (m_Spares.empty())
            entry = m_Entries.emplace(hash, Entry());
        else {
            m_Spares.back().key() = hash;
            entry = m_Entries.insert(std::move(m_Spares.back()));
            m_Spares.pop_back();
        }
        entry->second.generator.Generate(text, font, settings);
    }
    entry->second.unusedFrames = 0;
    return entry->second.generator;
}

void TextMeshCache::PurgeStaleTexts() {
    for (auto next = m_Entries.begin(); next != m_Entries.end();) {
        const auto entry = next++;
        if (++entry->second.unusedFrames <= kMostUnusedFrames) continue;
        Entries::node_type stale = m_Entries.extract(entry);
        if (m_Spares.size() < kMostSpares) m_Spares.push_back(std::move(stale));
    }
}

} // namespace Nuvak
