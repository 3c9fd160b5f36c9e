#include "Tools/Import/Importers.h"

#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/Damage.h"
#include "Tests/SourceFolder.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

constexpr const char* kPine = R"(# A pine, 56 high.
names: {Bark: 614538, Needles: 3a7859}
parts:
  - {rod: [[0, -8], [0, 40]], radius: [2.6, 0], sides: 4, open: true, color: Bark}
  - color: Needles
    vary: 0.05
    parts:
      - {lathe: [[14.5, 9], [0, 36]], sides: 6}
      - {lathe: [[11, 22], [0, 46]], sides: 6, turn: [0, 30, 0]}
)";

std::string ReadContent(const std::string& path) {
    std::string bytes;
    EXPECT_TRUE(ReadWholeFileToString(bytes, GetSourceFolder() + "/Content/" + path)) << path;
    return bytes;
}

/// 2 x 2 pixels, black but for the lower left one.
std::string MakePNG(uint32_t lowerLeft) {
    const Image image(2, 2, TextureFormat::RGBA32);
    image.ClearImage(0xFF000000);
    image.ClipImage(0, 0, 1, 1).ClearImage(lowerLeft);
    std::vector<uint8_t> file;
    EncodePNG(image, file);
    return {file.begin(), file.end()};
}

/// The sum of the triangles' areas, each along the direction that it faces.
Vector3f SumAreas(const Mesh& mesh) {
    const std::vector<uint32_t> triangles = mesh.GetTriangles();
    const auto corner = [&](size_t i) { return mesh.GetVertices()[triangles[i]]; };
    Vector3f sum;
    for (size_t i = 0; i < triangles.size(); i += 3) {
        const Vector3f area = Cross(corner(i + 1) - corner(i), corner(i + 2) - corner(i)) / 2;
        EXPECT_GT(Dot(area, mesh.GetNormals()[triangles[i]]), 0) << "triangle " << i / 3;
        sum += area;
    }
    return sum;
}

float GetVolume(const Mesh& mesh) {
    const std::vector<uint32_t> triangles = mesh.GetTriangles();
    const auto corner = [&](size_t i) { return mesh.GetVertices()[triangles[i]]; };
    float volume = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) volume += Dot(corner(i), Cross(corner(i + 1), corner(i + 2))) / 6;
    return volume;
}

class Importers : public testing::Test {
protected:
    ~Importers() override { DeleteObjects(); }

    /// The first object of a file. Null when there are errors, which are in m_Errors without the folder.
    template <class T = Object>
    T* Import(const std::string& name, const std::string& bytes, std::string_view text = "") {
        DeleteObjects();
        const std::string content = m_Folder / "MySkin/", path = content + name; // where it lies says nothing of it
        MakeDirectoryTree(GetParentPath(path));
        WriteBufferToNewFile(bytes.data(), bytes.size(), path);
        ContentErrors errors;
        ImportedAsset asset = ImportFile(path, ParseText(text, path, errors), errors, name);
        m_Objects = std::move(asset.objects);
        m_OtherFiles = std::move(asset.otherFiles);
        m_Errors = errors.GetMessages();
        for (std::string& error : m_Errors) error.erase(0, content.size());
        EXPECT_NE(m_Objects.empty(), m_Errors.empty());
        return m_Objects.empty() ? nullptr : DynamicCast<T>(m_Objects[0]);
    }

    static ColorRGBA32 GetPixel(Texture2D& texture, int x, int y) {
        std::vector<ColorRGBA32> pixels(static_cast<size_t>(texture.GetDataWidth() * texture.GetDataHeight()));
        texture.GetImageAsRGBA32(0, &pixels[0].r);
        return pixels[static_cast<size_t>(y * texture.GetDataWidth() + x)];
    }

    /// The bytes of the file in which the system has this font.
    std::string ReadFont(const std::string& name) {
        Import("Name.font", name);
        std::string bytes;
        EXPECT_TRUE(!m_OtherFiles.empty() && ReadWholeFileToString(bytes, m_OtherFiles.back())) << name;
        return bytes;
    }

    std::vector<std::string> m_Errors, m_OtherFiles;

private:
    void DeleteObjects() {
        for (Object* object : std::exchange(m_Objects, {})) Object::DeleteObject(object);
    }

    TemporaryFolder m_Folder;
    std::vector<Object*> m_Objects;
};

} // namespace

TEST_F(Importers, CutHollowPolygonsIntoTrianglesThatFaceTheViewer) {
    const Mesh* mesh = Import<Mesh>("L.OBJ", "v 2 1 5 1 0 0\r\nv 1 1 5\r\nv 1 2 5\r\nv 0 2 5\r\nv 0 0 5\r\nv 2 0 5\r\n"
                                             "vt 0.5 1\nvn 0 0 0\n\tf 1/1/1 2 3 4 -2 -1 # an L");
    ASSERT_TRUE(mesh) << m_Errors[0];
    EXPECT_EQ(SumAreas(*mesh), (Vector3f{0, 0, -3}));
    EXPECT_EQ(mesh->GetVertices()[0], (Vector3f{2, 1, -5}));
    EXPECT_EQ(mesh->GetColors()[0], (ColorRGBA32{255, 0, 0, 255}));
    EXPECT_EQ(mesh->GetUv()[0], (Vector2f{0.5f, 1}));
    EXPECT_THAT(mesh->GetNormals(), Each(-Vector3f::kForward));
}

TEST_F(Importers, ShareVerticesOnlyWithinSmoothGroupsAndMakeASubMeshOfEachMaterial) {
    const std::string corners = "v 0 1 0\nv 0 1 -1\nv 1 0 0\nv -1 0 0\n";
    const std::string roof = "usemtl East\nf 1 3 2\nusemtl West\nf 1 2 4\n";
    EXPECT_EQ(Import<Mesh>("Roof.obj", corners + roof)->GetVertexCount(), 6);
    const Mesh* smooth = Import<Mesh>("Roof.obj", corners + "s 1\n" + roof);
    EXPECT_EQ(smooth->GetVertexCount(), 4);
    EXPECT_EQ(smooth->GetNormals()[0], Vector3f::kUp);
    EXPECT_EQ(smooth->GetSubMeshCount(), 2);
}

TEST_F(Importers, ReadTheRarerFormsOfOBJ) {
    const Mesh* mesh = Import<Mesh>("A.obj", "\xEF\xBB\xBFv 0 0 1e-50 1\nv 2 \\\r\n0 0\nv 0 1 0\nvt 1\nf 1/1 2\\\n3");
    ASSERT_TRUE(mesh) << m_Errors[0];
    EXPECT_EQ(SumAreas(*mesh), (Vector3f{0, 0, -1}));
}

TEST_F(Importers, MakeClosedSolidsThatFaceOutwardsFromModelTexts) {
    const std::pair<const char*, float> volumes[] = {
        {"{box: [1, 2, 3], at: [5, 6], turn: [10, 20, 30]}", 6},
        {"{box: 3, taper: 0}", 9},
        {"{box: 2, bevel: 0.5}", 1 + 3 + 1.5f + 1 / 6.f},
        {"{ball: 1, detail: 0}", 2.536f},
        {"{ball: 1, rough: 0.002}", 3.659f},
        {"{hull: [[0, 0, 1], [2, 0, 1], [0, 2, 1], [1, 0, 1], [0.5, 0.5, 0]], both: z}", 4},
        {"{lathe: [[1, 0], [0, 3]], sides: 4, axis: x}", 2},
        {"{lathe: [[1, 0], [1, 1], [2, 1], [2, 0]], sides: 4, loop: true}", 6},
        {"{extrude: [[0, 0], [2, 0], [2, 1], [1, 1], [1, 2], [0, 2]], depth: 2}", 6},
        {"{extrude: [[0, 0], [0, 3], [3, 3], [3, 0]], depth: 3, bevel: 1}", 9 + 2 * 13 / 3.f},
        {"{rod: [[0, 0], [5, 0], [5, 5], [5, 5, 5]], radius: 1, sides: 4, wide: 2}", 60},
        {"{rod: [[0, 0], [5, 0], [5, 5], [0, 5]], radius: 1, sides: 4, loop: true}", 40},
        {"{loft: [[[0, 0], [1, 0], [0, 1]], [[0, 0, -6]]]}", 1},
        {"{sheet: [[0, 0], [1, 0], [0, 1, 1]]}", 0},
        {"{parts: [{box: 1, at: [2, 2], mirror: [x, y]}], scale: [1, -1, 1], repeat: {count: 2, scale: 2}}", 36},
    };
    for (const auto& [text, volume] : volumes) {
        SCOPED_TRACE(text);
        const Mesh* mesh = Import<Mesh>("A.model", text);
        ASSERT_TRUE(mesh) << m_Errors[0];
        EXPECT_LT(SumAreas(*mesh).Length(), 1e-3f);
        EXPECT_NEAR(GetVolume(*mesh), volume, 0.01f);
    }
}

TEST_F(Importers, LetAModelBeLikeAnotherWithOtherColorsAndPaint) {
    ASSERT_TRUE(Import("Post.model", "{names: {Wood: 102030, Tall: 2}, box: [1, Tall, 1], color: Wood}"));
    const Mesh* mesh =
        Import<Mesh>("Red.model", "{like: Post, names: {Wood: ff0000}, color: 00ff00, paint: [0, 0, 1, 4]}");
    ASSERT_TRUE(mesh) << m_Errors[0];
    EXPECT_THAT(mesh->GetColors(), Each(ColorRGBA32{255, 0, 0, 255}));
    EXPECT_EQ(mesh->GetUv()[0], (Vector2f{mesh->GetVertices()[0].x + 0.5f, mesh->GetVertices()[0].y * 2 + 2}));

    const std::pair<const char*, const char*> mistakes[] = {
        {"like: A", "A.model:1: This part stands within itself."},
        {"{like: Post, names: {Wood: Oak}}", "A.model:1: Expected a colour like e4572e, found 'Oak'."},
        {"parts:\n- {box: 1, bevl: 1}", "A.model:2: There is no 'bevl' here. Did you mean 'bevel'?"},
        {"{ball: 1, repeat: {count: 1000}}", "A.model:1: This makes more facets than a mesh has room for."},
    };
    for (const auto& [text, message] : mistakes) {
        Import("A.model", text);
        EXPECT_THAT(m_Errors, ElementsAre(StartsWith(message)));
    }
}

TEST_F(Importers, KeepPicturesUprightWithAlphaOnlyWhereItIsUsed) {
    Texture2D* texture = Import<Texture2D>("Mud.png", MakePNG(0xFF102030));
    EXPECT_EQ(GetPixel(*texture, 0, 0), (ColorRGBA32{0x10, 0x20, 0x30, 255}));
    EXPECT_EQ(texture->GetTextureFormat(), TextureFormat::RGB24);
    EXPECT_EQ(texture->CountMipmaps(), 2);

    texture = Import<Texture2D>("Mud.png", MakePNG(0x80102030), "Texture2D: {m_MipMap: false}");
    EXPECT_EQ(GetPixel(*texture, 0, 0), (ColorRGBA32{0x10, 0x20, 0x30, 0x80}));
    EXPECT_EQ(texture->CountMipmaps(), 1);

    texture = Import<Texture2D>("Skins/Mud.png", MakePNG(0xFF102030));
    EXPECT_EQ(texture->CountMipmaps(), 1) << "the GUI would blur at a low quality";
    texture = Import<Texture2D>("DragonSkin/Mud.png", MakePNG(0xFF102030));
    EXPECT_EQ(texture->CountMipmaps(), 2);

    // Clear pixels take the colour beside them, or the edge would be dark once it is filtered.
    texture = Import<Texture2D>("Mud.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="8" height="4">
        <rect width="2" height="2" fill="#f00" opacity="0.2"/></svg>)");
    EXPECT_EQ(GetPixel(*texture, 0, 3), (ColorRGBA32{255, 0, 0, 51}));
    EXPECT_EQ(GetPixel(*texture, 7, 0), (ColorRGBA32{255, 0, 0, 0}));
}

TEST_F(Importers, BakeFontsAtTheSizeThatIsAskedFor) {
    Font* font = Import<Font>("Big.font", "Liberation Sans\n", "Font: {m_FontSize: 64}");
    ASSERT_TRUE(font) << m_Errors[0];
    font->Awake(kAwakeInstantiated);
    EXPECT_NEAR(font->GetLineSpacing(), 74, 1);
    EXPECT_LT(font->FindKerningPair('A', 'V'), 0);
    for (const uint16_t letter : {u'!', u'W', u'ß', u'ÿ'}) {
        Rectf vert, uv;
        font->GetCharacterRenderInfo(letter, 0, 0, vert, uv);
        EXPECT_LT(vert.height, -40) << letter;
        EXPECT_LE(std::max(uv.MaxX(), uv.MaxY()), 1) << letter;
    }
}

TEST_F(Importers, FindTheFontThatIsNamed) {
    const auto measure = [&](const std::string& name, const std::string& bytes) {
        Font* font = Import<Font>(name, bytes);
        font->Awake(kAwakeInstantiated);
        return font->GetCharacterWidth('a');
    };
    const std::string bold = ReadFont("Liberation Sans:bold");
    EXPECT_EQ(measure("A.font", "Liberation Sans:bold"), measure("A.ttf", bold));
    EXPECT_NE(bold, ReadFont("Liberation Sans"));
}

TEST_F(Importers, NameFileAndLineOfAMistakeAndMakeNothing) {
    const std::string corners = "v 0 0 0\nv 1 0 0\nv 0 1 0\n";
    const std::string svg = R"(<svg xmlns="http://www.w3.org/2000/svg" )";
    const struct {
        std::string bytes;
        std::string_view error, text = "";
    } cases[] = {
        {corners, "A.obj: This model has no faces."},
        {corners + "f 1 2 4", "A.obj:4: There is no vertex 4; 3 stand before this line."},
        {corners + "f 0 1 2", "A.obj:4: There is no vertex 0;"},
        {corners + "f 1//1 2 3", "A.obj:4: There is no normal 1;"},
        {corners + "f 1 2", "A.obj:4: A face has at least three corners."},
        {corners + "v 1 nan 0", "A.obj:4: Expected a number, found 'nan'."},
        {corners + "v 1 2", "A.obj:4: Expected 'v x y z'"},
        {corners + "v 0 0 0 255 128 0", "A.obj:4: Expected a colour with numbers from 0 to 1."},
        {corners + "curv 1 2", "A.obj:4: Expected v, vt, vn, f, s or usemtl, found 'curv'."},
        {"", "A.png: This PNG file is damaged: "},
        {MakePNG(0).substr(0, 50), "A.png: This PNG file is damaged: "},
        {MakePNG(0), "A.png:1: Expected an m_TextureFormat", "Texture2D: {m_TextureFormat: 12}"},
        {"", "A.svg: This SVG file is damaged: "},
        {svg + "width='4' height='4'>\n<g>\n</svg>", "A.svg:3: This SVG file is damaged: "},
        {svg + "/>", "A.svg: Expected <svg width=... height=...>"},
        {svg + "width='99999' height='4'/>", "A.svg: Expected <svg width=... height=...>"},
        {"", "A.font: Expected a font's name"},
        {"no font", "A.ttf: This is no font with outlines, or it is damaged."},
        {"", "A.ttf:1: Expected an m_FontSize from 1 to 256.", "Font: {m_FontSize: 999}"},
        {"Shader \"A\" {\n SubShader { Pass { Cull } }\n}",
         "A.shader:2: Parse error: syntax error. Found '}'. Possible here: Back, False, Front, Off"},
        {"Shader \"A\" {\n SubShader { Pass { Lightning Off } } }",
         "A.shader:2: Parse error: syntax error. Found 'Lightning'. Did you mean 'Lighting'?"},
    };
    for (const auto& [bytes, error, text] : cases) {
        EXPECT_FALSE(Import(std::string(error.substr(0, error.find(':'))), bytes, text)) << error;
        EXPECT_THAT(m_Errors, ElementsAre(StartsWith(std::string(error))));
    }
}

TEST_F(Importers, TakeOrRefuseDamagedFiles) {
    const std::pair<std::string, std::string> files[] = {{"A.obj", ReadContent("Builtin/Models/Cube.obj")},
                                                         {"A.model", kPine},
                                                         {"A.svg", ReadContent("Builtin/Textures/Soft.svg")},
                                                         {"A.png", MakePNG(0x80102030)},
                                                         {"A.ttf", ReadFont("Liberation Sans")}};
    for (const auto& [name, bytes] : files)
        for (int copy = 0; copy < (name == "A.ttf" ? 10 : 100); ++copy) {
            Import(name, Damage(bytes));
            EXPECT_THAT(m_Errors, Each(StartsWith(name + ":")));
        }
}
