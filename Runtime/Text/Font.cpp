#include "Runtime/Text/Font.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Text/TextMesh.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

void Font::SetCharacters(std::vector<CharacterInfo> characters, KerningValues kerning, int fontSize,
                         float lineSpacing) {
    ResetToDefaults();
    m_GridFont = false;
    m_CharacterRects = std::move(characters);
    m_KerningValues = std::move(kerning);
    m_FontSize = fontSize;
    m_LineSpacing = lineSpacing;
}

Checked<Texture> Font::GetTexture() const { return m_Texture; }
Checked<Material> Font::GetDefaultMaterial() const { return m_DefaultMaterial; }

int Font::GetCharacterIndex(uint16_t character) const {
    int64_t code = character;
    if (character < 128 && m_ConvertCase == kUpperCase) code = ToUpper(static_cast<char>(character));
    if (character < 128 && m_ConvertCase == kLowerCase) code = ToLower(static_cast<char>(character));
    return static_cast<int>(code - m_AsciiStartOffset);
}

const CharacterInfo& Font::FindCharacter(uint16_t character, int size, uint32_t style) const {
    if (((size != 0 && size != m_FontSize) || style != 0) && m_ConvertCase != kDynamicFont)
        ReportMessage(
            "Font size and style overrides are only supported for dynamic fonts.\nHere another size is a font "
            "of its own, with 'Font: {m_FontSize: 32}' in a .yaml file of its name, beside it.");

    static constexpr CharacterInfo kMissing;
    const auto index = static_cast<uint32_t>(GetCharacterIndex(character));
    if (index < m_CharacterTable.size()) return m_CharacterTable[index];
    const auto extra = m_ExtraCharacters.find(index);
    return extra == m_ExtraCharacters.end() ? kMissing : extra->second;
}

void Font::GetCharacterRenderInfo(uint16_t character, int size, uint32_t style, Rectf& vert, Rectf& uv) const {
    if (!m_GridFont) {
        const CharacterInfo& info = FindCharacter(character, size, style);
        vert = info.vert;
        uv = info.uv;
        return;
    }
    const auto index = static_cast<uint32_t>(GetCharacterIndex(character));
    const auto columns = static_cast<uint32_t>(m_FontCountX);
    const float column = static_cast<int16_t>(index % columns), row = static_cast<int16_t>(index / columns);
    const float width = 1.0f / static_cast<float>(m_FontCountX), height = 1.0f / static_cast<float>(m_FontCountY);
    vert = {0, 0, 1, -1};
    uv = {column * width, 1 - row * height - height, width, height}; // rows count from the top
}

float Font::GetCharacterWidth(uint16_t character, int size, uint32_t style) const {
    if (!m_GridFont) return FindCharacter(character, size, style).width * m_Kerning;
    const auto factor = m_KerningByIndex.find(GetCharacterIndex(character));
    return m_Kerning * (factor == m_KerningByIndex.end() ? 1 : factor->second);
}

float Font::GetLineSpacing(int size) const {
    if (size == 0 || m_FontSize == 0) return m_LineSpacing;
    return static_cast<float>(size) * m_LineSpacing / static_cast<float>(m_FontSize);
}

float Font::FindKerningPair(uint16_t previous, uint16_t current) const {
    const auto pair = m_KerningValues.find({previous, current});
    return pair == m_KerningValues.end() ? 0 : pair->second;
}

float Font::GetGridFontScale() const {
    if (!m_GridFont) return 1;
    const Texture* texture = m_Texture;
    if (!texture && m_DefaultMaterial) texture = m_DefaultMaterial->GetTexture(FastPropertyName("_MainTex"));
    if (!texture) {
        ReportMessage("Unable to find texture for font", kLogError, GetInstanceID());
        return 1;
    }
    return 1 / static_cast<float>(std::max(texture->GetDataWidth() / m_FontCountX, 1));
}

void Font::CacheRects() {
    m_CharacterTable = {};
    m_ExtraCharacters.clear();
    for (uint32_t place = 0; place < m_CharacterRects.size(); ++place) {
        CharacterInfo& info = m_CharacterRects[place];
        if (info.index == CharacterInfo::kNoIndex) info.index = place;
        if (info.index < m_CharacterTable.size())
            m_CharacterTable[info.index] = info;
        else
            m_ExtraCharacters.emplace(info.index, info);
    }
}

void Font::ResetDynamicTexture() {
    constexpr int kSide = 256;
    auto* const texture = DynamicCast<Texture2D>(GetTexture());
    if (!texture) return;
    texture->SetSkipReload(true);
    texture->InitTexture(kSide, kSide, TextureFormat::Alpha8, false);
    texture->UploadTexture();
}

static void RebuildTextMeshes() {
    for (TextMesh* text : FindAllObjects<TextMesh>()) text->ApplyToMesh();
}

void Font::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_KerningByIndex.clear();
    for (const auto& [code, factor] : m_PerCharacterKerning)
        m_KerningByIndex.emplace(static_cast<int>(int64_t{code} - m_AsciiStartOffset), factor);
    CacheRects();
    if (!(mode & kAwakeLoaded)) RebuildTextMeshes();
    if (m_ConvertCase != kDynamicFont) return;

    if (m_FontNames.empty()) {
        ReportMessage("Font does not contain font names!", kLogError, GetInstanceID());
        m_FontNames.push_back("Arial");
    }
    ReportMessage("Dynamic Font Rendering is not supported on this platform!", kLogError, GetInstanceID());
    ResetDynamicTexture();
}

void Font::ResetToDefaults() {
    Super::ResetToDefaults();
    m_Kerning = 1;
    m_LineSpacing = 0.1f;
    m_AsciiStartOffset = 0;
    m_FontCountX = m_FontCountY = 16;
    m_ConvertCase = kKeepCase;
}

template <class TransferFunction> void CharacterInfo::Transfer(TransferFunction& transfer) {
    transfer.SetVersion(2);
    transfer.Transfer(index, "index");
    transfer.Transfer(uv, "uv");
    transfer.Transfer(vert, "vert");
    transfer.Transfer(width, "width");
}

template <class TransferFunction> void Font::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_AsciiStartOffset, "m_AsciiStartOffset");
    transfer.Transfer(m_FontCountX, "m_FontCountX");
    transfer.Transfer(m_FontCountY, "m_FontCountY");
    transfer.Transfer(m_Kerning, "m_Kerning");
    transfer.Transfer(m_LineSpacing, "m_LineSpacing");
    transfer.Transfer(m_PerCharacterKerning, "m_PerCharacterKerning");
    transfer.Transfer(m_ConvertCase, "m_ConvertCase");
    transfer.Transfer(m_DefaultMaterial, "m_DefaultMaterial");
    transfer.Transfer(m_CharacterRects, "m_CharacterRects");
    transfer.Transfer(m_Texture, "m_Texture");
    transfer.Transfer(m_KerningValues, "m_KerningValues");
    transfer.Transfer(m_GridFont, "m_GridFont");
    transfer.Align();
    transfer.Transfer(m_FontData, "m_FontData");
    auto fontSize = static_cast<float>(m_FontSize);
    transfer.Transfer(fontSize, "m_FontSize");
    transfer.Transfer(m_Ascent, "m_Ascent");
    transfer.Transfer(m_DefaultStyle, "m_DefaultStyle");
    transfer.Transfer(m_FontNames, "m_FontNames");

    if constexpr (TransferFunction::kIsReading) {
        m_FontSize = std::abs(fontSize) < 1e9f ? static_cast<int>(fontSize) : 0;
        m_FontCountX = std::max(m_FontCountX, 1);
        m_FontCountY = std::max(m_FontCountY, 1);
        if (m_ConvertCase == kDynamicFont) m_CharacterRects.clear();
    }
}

IMPLEMENT_CLASS(Font)

} // namespace Nuvak
