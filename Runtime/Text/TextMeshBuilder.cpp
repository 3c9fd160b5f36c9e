#include "Runtime/Text/TextMeshBuilder.h"

#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

const Font* TextMeshBuilder::GetFont() const { return m_Font ? m_Font : GetBuiltinResource<Font>("Arial.ttf"); }

void TextMeshBuilder::SetText(std::string_view text) {
    UTF8ToUTF16String(text, m_Text);
    m_Text.resize(std::min(m_Text.size(), kMaxLength));
}

/// Blanks count only when a letter follows. A tab counts as much as its stop is from the line's start, and kerning
/// doesn't: texts are placed by these widths, so they stay as they are.
TextMeshBuilder::Line TextMeshBuilder::GetLineWidth(const Font& font, size_t start) const {
    float width = 0, blanks = 0;
    size_t i = start;
    for (; i < m_Text.size() && m_Text[i] != '\n'; ++i) {
        if (m_Text[i] == '\t')
            blanks += tabWidth > 0 ? NextTabStop(width + blanks) : 0;
        else if (m_Text[i] == ' ')
            blanks += font.GetCharacterWidth(' ', fontSize, fontStyle);
        else {
            width += (font.GetCharacterWidth(m_Text[i], fontSize, fontStyle) + blanks) * characterSize;
            blanks = 0;
        }
    }
    return {width, i + 1};
}

float TextMeshBuilder::GetLineHeight(const Font& font) const {
    return lineSpacing * font.GetLineSpacing(fontSize) * characterSize;
}

float TextMeshBuilder::NextTabStop(float x) const {
    return tabWidth > 0 ? tabWidth * (std::floor(x / tabWidth) + 1) : x;
}

TextMeshBuilder::Block TextMeshBuilder::MeasureBlock(const Font& font) const {
    float width = 0, lineCount = 0;
    for (size_t start = 0; start < m_Text.size(); ++lineCount) {
        const Line line = GetLineWidth(font, start);
        width = std::max(width, line.width);
        start = line.next;
    }
    const float height = GetLineHeight(font) * lineCount;
    const int place =
        anchor >= TextAnchor::UpperLeft && anchor <= TextAnchor::LowerRight ? static_cast<int>(anchor) : 0;
    return {-width / 2 * static_cast<float>(place % 3), height / 2 * static_cast<float>(place / 3), width, height};
}

AABB TextMeshBuilder::GetBounds(const Block& block) const {
    return {.center = {block.left + block.width / 2, block.top - block.height / 2, offsetZ},
            .extent = {block.width / 2, block.height / 2, 0}};
}

AABB TextMeshBuilder::GetBounds() const {
    const Font* const font = GetFont();
    return GetBounds(font ? MeasureBlock(*font) : Block());
}

TextMeshBuilder::Filled TextMeshBuilder::FillMesh(std::span<TextVertex> vertices, std::span<uint16_t> indices) const {
    const Font* const font = GetFont();
    if (!font) return {.bounds = GetBounds(Block())};
    const Block block = MeasureBlock(*font);
    Filled filled{.bounds = GetBounds(block)};

    const bool snaps = pixelCorrect && !font->IsGridFont();
    const auto snap = [&](float value) { return snaps ? std::floor(value + 0.5f) : value; };
    const auto addQuad = [&](const Rectf& quad, const Rectf& uv) {
        const float left = snap(quad.x), right = snap(quad.MaxX()), top = snap(quad.y), bottom = snap(quad.MaxY());
        vertices[filled.vertexCount++] = {{left, top, offsetZ}, {uv.x, uv.MaxY()}};
        vertices[filled.vertexCount++] = {{right, top, offsetZ}, {uv.MaxX(), uv.MaxY()}};
        vertices[filled.vertexCount++] = {{right, bottom, offsetZ}, {uv.MaxX(), uv.y}};
        vertices[filled.vertexCount++] = {{left, bottom, offsetZ}, {uv.x, uv.y}};
    };

    float x = block.left, y = block.top;
    for (size_t i = 0; i < m_Text.size(); ++i) {
        if (i == 0 || m_Text[i - 1] == '\n') {
            const float room = block.width - GetLineWidth(*font, i).width;
            x += alignment == TextAlignment::Center ? room / 2 : alignment == TextAlignment::Right ? room : 0;
        }
        const uint16_t character = m_Text[i];
        if (character == '\t') {
            x = block.left + NextTabStop(x - block.left);
            addQuad({x, y, 0, 0}, {});
        } else if (character == '\n') {
            x = block.left;
            y -= GetLineHeight(*font);
            addQuad({x, y, 0, 0}, {});
        } else if (character == ' ') {
            addQuad({x, y, 0, 0}, {});
            x += font->GetCharacterWidth(' ', fontSize, fontStyle) * characterSize;
        } else {
            if (i > 0) x += font->FindKerningPair(m_Text[i - 1], character) * characterSize;
            Rectf vert, uv;
            font->GetCharacterRenderInfo(character, fontSize, fontStyle, vert, uv);
            for (const size_t corner : {1, 2, 0, 2, 3, 0})
                indices[filled.indexCount++] = static_cast<uint16_t>(filled.vertexCount + corner);
            addQuad({x + vert.x * characterSize, y + vert.y * characterSize, vert.width * characterSize,
                     vert.height * characterSize},
                    uv);
            x = snap(x + font->GetCharacterWidth(character, fontSize, fontStyle) * characterSize);
        }
    }
    return filled;
}

} // namespace Nuvak
