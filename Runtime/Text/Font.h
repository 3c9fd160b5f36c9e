// A texture with letters, and the tables that say where each lies in it and how far it moves the pen. There are two
// kinds: in a grid font every letter is a cell of one unit; in the other each has its own rectangles, in font units.
// Fonts that would be drawn at run time from their file ("dynamic") have no letters on this platform.
#pragma once

#include "Runtime/BaseClasses/Checked.h"
#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Math/Rectf.h"

#include <array>
#include <map>

namespace Nuvak {

class Texture;
class Material;

struct CharacterInfo {
    static constexpr uint32_t kNoIndex = UINT32_MAX;

    uint32_t index = kNoIndex; ///< without one, the place in the font's list counts
    Rectf uv;
    Rectf vert;      ///< from the pen, which runs along the top of the line, so its height is negative
    float width = 0; ///< how far the pen moves

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

class Font : public NamedObject {
    DECLARE_CLASS(Font, NamedObject)
public:
    /// How far the second of two characters moves when it follows the first.
    using KerningValues = std::map<std::pair<uint16_t, uint16_t>, float>;

    /// Makes this a font with rectangles, whose indices are the characters' codes. Awake follows.
    void SetCharacters(std::vector<CharacterInfo> characters, KerningValues kerning, int fontSize, float lineSpacing);

    bool IsGridFont() const { return m_GridFont; }
    Checked<Texture> GetTexture() const;
    Checked<Material> GetDefaultMaterial() const;

    // A size of 0 is the font's own, a style of 0 the plain one. Others are reported, and give the same. A character
    // that the font lacks has no size and no width.

    int GetCharacterIndex(uint16_t character) const;
    void GetCharacterRenderInfo(uint16_t character, int size, uint32_t style, Rectf& vert, Rectf& uv) const;
    float GetCharacterWidth(uint16_t character, int size = 0, uint32_t style = 0) const;
    /// The unit of tab stops.
    float GetSpaceWidth() const { return GetCharacterWidth(m_GridFont ? '\t' : ' '); }
    float GetLineSpacing(int size = 0) const;
    /// 0 for a pair that has no value.
    float FindKerningPair(uint16_t previous, uint16_t current) const;
    /// A pixel of a grid font in its units; 1 for other fonts.
    float GetGridFontScale() const;
    /// Whether text can be drawn: false for a dynamic font without a texture.
    bool PrepareCharacters() const { return m_ConvertCase != kDynamicFont || GetTexture(); }

    void Awake(AwakeMode mode) override;
    void ResetToDefaults() override;

private:
    enum ConvertCase : int32_t { kDynamicFont = -2, kKeepCase = 0, kUpperCase = 1, kLowerCase = 2 };

    const CharacterInfo& FindCharacter(uint16_t character, int size, uint32_t style) const;
    void CacheRects();
    void ResetDynamicTexture();

    int m_AsciiStartOffset = 0; // the code of the character with index 0
    int m_FontCountX = 16, m_FontCountY = 16;
    float m_Kerning = 1; // a factor on every width
    float m_LineSpacing = 0.1f;
    std::vector<std::pair<int, float>> m_PerCharacterKerning; // the widths in a grid font, by code
    ConvertCase m_ConvertCase = kKeepCase;
    PPtr<Material> m_DefaultMaterial;
    std::vector<CharacterInfo> m_CharacterRects;
    PPtr<Texture> m_Texture;
    KerningValues m_KerningValues;
    bool m_GridFont = true;
    int m_FontSize = 0;

    // Of dynamic fonts; only stored.
    std::vector<char> m_FontData;
    float m_Ascent = 0;
    uint32_t m_DefaultStyle = 0;
    std::vector<std::string> m_FontNames;

    // By index, made when the font awakes.
    std::map<int, float> m_KerningByIndex;
    std::array<CharacterInfo, 256> m_CharacterTable;
    std::map<uint32_t, CharacterInfo> m_ExtraCharacters;
};

} // namespace Nuvak
