// Faceted land from a few numbers. A .ridge file is YAML with the fields of `Ridge` below: a profile that runs along x,
// and a cross-section of rows that follow it. Every `step` each row has a corner, pushed aside at random; the strips
// between the rows are cut into flat triangles of one colour each. The same file always gives the same mesh.

#include "Runtime/Math/Random.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/FieldText.h"
#include "Tools/Import/Importers.h"

#include <algorithm>
#include <numeric>

namespace {

struct Row {
    float z = 0, y = 0;
    float share = 1;        ///< of the profile's height, which is added to y
    Vector3f rough;         ///< how far its corners stray to either side
    ColorRGBAf dark, light; ///< the facets from here to the next row have colours between these

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(z, "z");
        transfer.Transfer(y, "y");
        transfer.Transfer(share, "share");
        transfer.Transfer(rough, "rough");
        transfer.Transfer(dark, "dark");
        transfer.Transfer(light, "light");
    }
};

struct Ridge {
    std::vector<Vector2f> profile; ///< its crests and dips from left to right
    float roundness = 1;           ///< 0 joins them with straight slopes
    float step = 30;
    uint32_t seed = 0;
    std::vector<Row> rows;      ///< up the front, over the top and down the back
    float snowLine = kInfinity; ///< facets that reach above it are white

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(profile, "profile");
        transfer.Transfer(roundness, "roundness");
        transfer.Transfer(step, "step");
        transfer.Transfer(seed, "seed");
        transfer.Transfer(rows, "rows");
        transfer.Transfer(snowLine, "snowLine");
    }

    float CountSteps() const { return std::ceil((profile.back().x - profile.front().x) / step); }

    float GetHeight(float x) const {
        const auto right = std::ranges::upper_bound(profile.begin() + 1, profile.end() - 1, x, {}, &Vector2f::x);
        const Vector2f left = right[-1];
        const float t = ClampToUnitRange((x - left.x) / (right->x - left.x));
        return Lerp(left.y, right->y, Lerp(t, t * t * (3 - 2 * t), roundness));
    }
};

Ridge ReadRidge(const TextNode& text, ContentErrors& errors) {
    Ridge ridge;
    TypeTree layout;
    TypeTreeBuildTransfer(layout, &ridge, sizeof ridge).Transfer(ridge, "Ridge");
    std::vector<std::byte> defaults;
    BinaryWriteTransfer(defaults).Transfer(ridge, "Ridge");

    const std::vector<std::byte> bytes = BuildObjectBytes(layout, defaults, std::array{&text}, {}, errors);
    MemoryCacher cache(bytes);
    BinaryReadTransfer(cache, 0, bytes.size()).Transfer(ridge, "Ridge");
    return ridge;
}

void CheckRidge(const Ridge& ridge, const TextNode& text) {
    const auto fail = [&](std::string_view field, const std::string& message) {
        throw ImportError(message, text.Find(field) ? text.Find(field)->line : 0);
    };
    const auto turnsBack = [](Vector2f a, Vector2f b) { return !(a.x < b.x); };
    if (ridge.profile.size() < 2 || std::ranges::adjacent_find(ridge.profile, turnsBack) != ridge.profile.end())
        fail("profile", "Expected a profile of two or more points [x, y], from left to right.");
    if (ridge.rows.size() < 2) fail("rows", "Expected two or more rows.");
    const float vertexCount = ridge.CountSteps() * static_cast<float>(ridge.rows.size() - 1) * 6;
    if (!(vertexCount > 0 && vertexCount <= Mesh::kMaxVertexCount))
        fail("step", FormatString("Expected a longer step: a mesh has room for %d vertices.", Mesh::kMaxVertexCount));
}

class RidgeBuilder {
public:
    explicit RidgeBuilder(const Ridge& ridge) : m_Ridge(ridge), m_Random(ridge.seed) {}

    Mesh* Build() {
        std::vector<Vector3f> front = MakeCorners(m_Ridge.rows.front());
        for (size_t row = 1; row < m_Ridge.rows.size(); ++row) {
            std::vector<Vector3f> back = MakeCorners(m_Ridge.rows[row]);
            AddStrip(front, back, m_Ridge.rows[row - 1]);
            front = std::move(back);
        }
        std::vector<uint32_t> triangles(m_Vertices.size());
        std::iota(triangles.begin(), triangles.end(), 0);

        auto* const mesh = CreateObject<Mesh>();
        mesh->SetVertices(m_Vertices);
        mesh->SetNormals(m_Normals);
        mesh->SetColors(m_Colors);
        mesh->SetTriangles(triangles);
        return mesh;
    }

private:
    std::vector<Vector3f> MakeCorners(const Row& row) {
        std::vector<Vector3f> corners;
        for (float i = 0; i <= m_Ridge.CountSteps(); ++i) {
            const Vector3f stray = Scale(row.rough, {Stray(), Stray(), Stray()});
            const float x = m_Ridge.profile.front().x + i * m_Ridge.step + stray.x;
            corners.push_back({x, row.y + row.share * m_Ridge.GetHeight(x) + stray.y, row.z + stray.z});
        }
        return corners;
    }

    float Stray() { return m_Random.Range(-1, 1); }

    /// Each quad is cut along its shorter diagonal, which gives no slivers.
    void AddStrip(std::span<const Vector3f> front, std::span<const Vector3f> back, const Row& row) {
        for (size_t i = 0; i + 1 < front.size(); ++i) {
            std::array quad = {front[i], back[i], back[i + 1], front[i + 1]};
            if (Distance(quad[0], quad[2]) > Distance(quad[1], quad[3])) std::ranges::rotate(quad, quad.begin() + 1);
            AddFacet(quad[0], quad[1], quad[2], row);
            AddFacet(quad[0], quad[2], quad[3], row);
        }
    }

    void AddFacet(const Vector3f& a, const Vector3f& b, const Vector3f& c, const Row& row) {
        const ColorRGBAf color = Lerp(row.dark, row.light, m_Random.GetFloat());
        m_Vertices.insert(m_Vertices.end(), {a, b, c});
        m_Normals.insert(m_Normals.end(), 3, NormalizeSafe(Cross(b - a, c - a)));
        m_Colors.insert(m_Colors.end(), 3, std::max({a.y, b.y, c.y}) > m_Ridge.snowLine ? ColorRGBAf::kWhite : color);
    }

    const Ridge& m_Ridge;
    RandomGenerator m_Random;
    std::vector<Vector3f> m_Vertices, m_Normals;
    std::vector<ColorRGBAf> m_Colors;
};

} // namespace

std::vector<Object*> ImportRidge(const ImportedFile& file) {
    const size_t errorsBefore = file.errors.GetMessages().size();
    const TextNode text = ParseText(file.bytes, file.path, file.errors);
    const Ridge ridge = ReadRidge(text, file.errors);
    if (file.errors.GetMessages().size() > errorsBefore) return {};
    CheckRidge(ridge, text);
    return {RidgeBuilder(ridge).Build()};
}
