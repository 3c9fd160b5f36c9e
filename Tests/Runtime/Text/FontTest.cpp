#include "Runtime/Text/Font.h"

#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Loading/ResourceManager.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Text/TextMeshBuilder.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

using testing::ElementsAre;

namespace {

class Fonts : public PlayerFixture {
protected:
    Font& Load(const std::string& fields) {
        StopPlayer();
        StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
ResourceManager: {m_Container: {font: Fonts/Own}}
--- # Levels/First
objects: []
--- # Fonts/Own
Font: {)" + fields + "}");
        return *DynamicCast<Font>(GetManager<ResourceManager>()->Load("font", [](Object& font) { return &font; }));
    }

    /// Lines are 10 apart; a space is 2 wide, an 'a' 4 and a 'b' 6, but 1 less behind an 'a'.
    TextMeshBuilder MakeBuilder() {
        TextMeshBuilder builder;
        builder.SetFont(&Load(R"(m_GridFont: false, m_LineSpacing: 10, m_KerningValues: [[[97, 98], -1]],
  m_CharacterRects: [{index: 32, width: 2},
    {index: 97, width: 4, vert: {y: -2, width: 3, height: -6}, uv: {x: 0.5, y: 0.25, width: 0.25, height: 0.5}},
    {index: 98, width: 6, vert: {width: 5, height: -8}}])"));
        return builder;
    }
};

struct LaidOutText {
    std::vector<TextVertex> vertices;
    std::vector<uint16_t> indices;
    AABB bounds;

    LaidOutText(TextMeshBuilder builder, std::string_view text) {
        builder.SetText(text);
        vertices.resize(builder.GetLength() * TextMeshBuilder::kVerticesPerCharacter);
        indices.resize(builder.GetLength() * TextMeshBuilder::kIndicesPerCharacter);
        const TextMeshBuilder::Filled filled = builder.FillMesh(vertices, indices);
        EXPECT_EQ(filled.vertexCount, vertices.size());
        EXPECT_EQ(filled.bounds.center, builder.GetBounds().center);
        indices.resize(filled.indexCount);
        bounds = filled.bounds;
    }

    /// The upper left corner of the last character.
    std::pair<float, float> GetLastCorner() const {
        return {vertices.end()[-4].position.x, vertices.end()[-4].position.y};
    }
};

} // namespace

TEST_F(Fonts, OfAGridFindCellsAndWidthsByCode) {
    const Font& font = Load("m_AsciiStartOffset: 32, m_Kerning: 0.5, m_PerCharacterKerning: [[65, 0.5], [65, 9]]");
    Rectf vert, uv;
    font.GetCharacterRenderInfo('A', 0, 0, vert, uv);
    EXPECT_EQ(vert, (Rectf{0, 0, 1, -1}));
    EXPECT_EQ(uv, (Rectf{1 / 16.f, 13 / 16.f, 1 / 16.f, 1 / 16.f}));
    EXPECT_EQ(font.GetCharacterWidth('A'), 0.25f);
    EXPECT_EQ(font.GetCharacterWidth('B'), 0.5f);

    const Font& withoutCells = Load("m_FontCountX: 0, m_FontCountY: -1, m_Texture: Builtin/Textures/Soft");
    withoutCells.GetCharacterRenderInfo(0, 0, 0, vert, uv);
    EXPECT_EQ(uv, (Rectf{0, 0, 1, 1}));
    EXPECT_LT(withoutCells.GetGridFontScale(), 1);
}

TEST_F(Fonts, WithRectanglesKeepAlphabetsApart) {
    const Font& font = Load(R"(m_GridFont: false, m_ConvertCase: 1, m_KerningValues: [[[321, 65], -3], [[65, 86], -2]],
  m_CharacterRects: [{index: 65, width: 1}, {index: 65, width: 2}, {width: 3}, {index: 228, width: 4},
                     {index: 321, width: 5}, {index: 321, width: 6}])");
    // Of two records the later counts below 256 and the earlier above; one without an index has that of its place.
    for (const auto& [code, width] : {std::pair{65, 2}, {'a', 2}, {2, 3}, {228, 4}, {321, 5}, {66, 0}, {999, 0}})
        EXPECT_EQ(font.GetCharacterWidth(static_cast<uint16_t>(code)), width) << code;
    EXPECT_EQ(font.FindKerningPair('A', 'V'), -2);
    EXPECT_EQ(font.FindKerningPair(321, 'A'), -3);
    EXPECT_EQ(font.FindKerningPair('A', 'A'), 0);
}

TEST_F(Fonts, SayWhatThisPlatformCannotDraw) {
    const ReportedMessages reported;
    const Font& font =
        Load("m_GridFont: false, m_FontSize: 12, m_LineSpacing: 14, m_CharacterRects: [{index: 65, width: 7}]");
    EXPECT_EQ(font.GetLineSpacing(24), 28);
    EXPECT_EQ(font.GetCharacterWidth('A', 12), 7);
    EXPECT_EQ(font.GetCharacterWidth('A', 24), 7);

    const Font& dynamic = Load("m_GridFont: false, m_ConvertCase: -2, m_CharacterRects: [{index: 65, width: 7}]");
    EXPECT_EQ(dynamic.GetCharacterWidth('A'), 0);
    EXPECT_FALSE(dynamic.PrepareCharacters());
    EXPECT_THAT(reported.messages, ElementsAre(testing::StartsWith("Font size and style overrides are only supported"),
                                               "Font does not contain font names!",
                                               "Dynamic Font Rendering is not supported on this platform!"));
}

TEST_F(Fonts, GiveEachLetterAQuadWithItsPartOfTheTexture) {
    TextMeshBuilder builder = MakeBuilder();
    builder.characterSize = 2;
    builder.offsetZ = 7;
    const LaidOutText text(builder, " a\n");
    EXPECT_THAT(text.indices, ElementsAre(5, 6, 4, 6, 7, 4));
    const TextVertex corners[] = {{{4, -4, 7}, {0.5f, 0.75f}},
                                  {{10, -4, 7}, {0.75f, 0.75f}},
                                  {{10, -16, 7}, {0.75f, 0.25f}},
                                  {{4, -16, 7}, {0.5f, 0.25f}}};
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(text.vertices[4 + i].position, corners[i].position);
        EXPECT_EQ(text.vertices[4 + i].uv, corners[i].uv);
    }
}

TEST_F(Fonts, AreLaidOutByBlanksKerningAlignmentAndAnchor) {
    using enum TextAlignment;
    using enum TextAnchor;
    const struct {
        const char* text;
        float width, height;
        std::pair<float, float> lastCorner;
        TextAlignment alignment = Left;
        TextAnchor anchor = UpperLeft;
        float tabWidth = 8;
    } cases[] = {
        {"ab", 10, 10, {3, 0}}, // kerning moves the letter, but isn't measured
        {"a  ", 4, 10, {6, 0}},
        {"a  b", 14, 10, {8, 0}},
        {"b\n", 6, 10, {0, -10}},
        {"a\tb", 18, 10, {8, 0}},
        {"aa\tb", 30, 10, {16, 0}},
        {"a\tb", 10, 10, {4, 0}, Left, UpperLeft, 0},
        {"?b", 6, 10, {0, 0}},
        {"bbb\nb", 18, 20, {6, -10}, Center},
        {"bbb\nb", 18, 20, {12, -10}, Right},
        {"bbb\nb", 18, 20, {-9, 0}, Left, MiddleCenter},
        {"bbb\nb", 18, 20, {-6, 10}, Right, LowerRight},
        {"b", 6, 10, {0, 0}, Left, TextAnchor{9}},
    };
    TextMeshBuilder builder = MakeBuilder();
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        builder.alignment = expected.alignment;
        builder.anchor = expected.anchor;
        builder.tabWidth = expected.tabWidth;
        const LaidOutText text(builder, expected.text);
        EXPECT_EQ(text.bounds.extent * 2, (Vector3f{expected.width, expected.height, 0}));
        EXPECT_EQ(text.GetLastCorner(), expected.lastCorner);
    }

    builder.characterSize = 0.6f;
    builder.pixelCorrect = true;
    EXPECT_EQ(LaidOutText(builder, "bbbb").GetLastCorner().first, 12); // each step is rounded, from 3.6
}

TEST_F(Fonts, LayOutNothingOfBrokenTextAndNoMoreThanIndicesReach) {
    const TextMeshBuilder builder = MakeBuilder();
    for (const char* text : {"", "a\xC3z"}) {
        EXPECT_TRUE(LaidOutText(builder, text).vertices.empty());
        EXPECT_EQ(LaidOutText(builder, text).bounds.extent, Vector3f::kZero);
    }
    const LaidOutText endless(builder, std::string(20'000, 'a'));
    EXPECT_EQ(endless.vertices.size(), 65532u);
    EXPECT_EQ(std::ranges::max(endless.indices), 65531);
}

namespace {

class TextOnScreen : public RenderFixture {
protected:
    /// In the built-in font, with its anchor on a pixel counted from the middle.
    static void Show(std::string_view text, TextAnchor anchor, TextAlignment alignment, Vector3f place) {
        TextMeshBuilder builder;
        builder.anchor = anchor;
        builder.alignment = alignment;
        builder.tabWidth = 12 * builder.GetFont()->GetSpaceWidth();
        builder.pixelCorrect = true;
        const LaidOutText laidOut(builder, text);
        std::vector<Vector3f> positions;
        std::vector<Vector2f> uvs;
        for (const TextVertex& vertex : laidOut.vertices) {
            positions.push_back(vertex.position + place);
            uvs.push_back(vertex.uv);
        }
        Mesh* const mesh = Mesh::Create();
        mesh->SetVertices(positions);
        mesh->SetUv(uvs);
        mesh->SetTriangles(std::vector<uint32_t>(laidOut.indices.begin(), laidOut.indices.end()));
        Find<MeshFilter>(std::to_string(static_cast<int>(alignment))).SetMesh(mesh);
    }
};

} // namespace

TEST_F(TextOnScreen, IsSharpAndStandsWhereItsAnchorIs) {
    StartLevel(R"(
  - 0: {components: [MeshFilter, MeshRenderer: {m_Materials: [Builtin/Fonts/Arial]}]}
  - 1: {components: [MeshFilter, MeshRenderer: {m_Materials: [Builtin/Fonts/Arial]}]}
  - 2: {components: [MeshFilter, MeshRenderer: {m_Materials: [Builtin/Fonts/Arial]}]})",
               R"(
  - Camera:
      components:
        - Camera: {orthographic: true, orthographic size: 120, m_BackGroundColor: [0.17, 0.23, 0.29, 1]})");
    Show("Time:\t12.4\nBest:\t10.9", TextAnchor::UpperLeft, TextAlignment::Left, {-160, 120, 1});
    Show("AVATAR To (jiggly)\nÄpfel, Çà, Ñu, 5 °\n¿Größe?", TextAnchor::MiddleCenter, TextAlignment::Center, {0, 0, 1});
    Show("In the\nlower right", TextAnchor::LowerRight, TextAlignment::Right, {160, -120, 1});
    RunFrames();
    ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Text/Text.png");
}
