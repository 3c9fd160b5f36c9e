#include "Tools/Import/ModelShapes.h"

#include "Runtime/Math/Angles.h"
#include "Tools/Import/Solids.h"

#include <algorithm>

namespace Nuvak {

Facets TransformFacets(Facets facets, const Matrix4x4f& matrix) {
    const bool mirrors = Dot(Cross(matrix.GetColumn(0), matrix.GetColumn(1)), matrix.GetColumn(2)) < 0;
    for (Facet& facet : facets) {
        for (Vector3f& point : facet.points) point = TransformPoint3x4(matrix, point);
        if (!mirrors) continue;
        std::ranges::reverse(facet.points);
        std::ranges::reverse(facet.uvs);
    }
    return facets;
}

namespace {

constexpr size_t kMaxPoints = 256, kMaxHullPoints = 64;
constexpr int kMaxSides = 128, kMaxDetail = 3;

using BandColors = std::vector<std::optional<ColorRGBAf>>;

Facets MakeFacets(const std::vector<Polygon>& polygons) {
    Facets facets;
    for (const Polygon& polygon : polygons) facets.push_back({polygon});
    return facets;
}

/// `colors` has one for each section, which holds up to the next. The caps take those of the first and the last.
Facets CoverSections(const Sections& sections, const RecipeValue& part, BandColors colors = {}) {
    colors.resize(sections.size());
    const Skin skin = MakeSkin(sections, part.IsSet("loop"));
    Facets facets;
    for (size_t i = 0; i < skin.bands.size(); ++i)
        for (const Polygon& side : skin.bands[i]) facets.push_back({side, colors[i]});
    if (part.IsSet("open")) return facets;
    if (!skin.firstCap.empty()) facets.push_back({skin.firstCap, colors.front()});
    if (!skin.lastCap.empty()) facets.push_back({skin.lastCap, colors.back()});
    return facets;
}

float ReadBevel(const RecipeValue& part, float thickness) {
    const float bevel = part.GetNumber("bevel", 0);
    if (bevel < 0 || bevel > thickness / 2) part.Fail("Expected a size above 0, and a bevel of at most half of it.");
    return bevel;
}

Facets ReadBox(const RecipeValue& value, const RecipeValue& part) {
    const Vector3f size = value.GetSize();
    Vector2f taper = Vector2f::kOne;
    if (const auto text = part.Find("taper")) taper = text->IsList() ? text->GetPair() : taper * text->GetNumber();
    return MakeFacets(MakeBox(size, ReadBevel(part, std::min({size.x, size.y, size.z})), taper));
}

Facets ReadBall(const RecipeValue& value, const RecipeValue& part) {
    return TransformFacets(MakeFacets(MakeBall(part.GetCount("detail", 0, kMaxDetail, 1))),
                           Matrix4x4f().SetScale(value.GetSize()));
}

Facets ReadHull(const RecipeValue& value, const RecipeValue& part) {
    std::vector<Vector3f> points = value.GetPoints(2, kMaxHullPoints);
    if (const auto both = part.Find("both"))
        for (Vector3f point : std::vector(points)) {
            point[both->GetAxis()] *= -1;
            points.push_back(point);
        }
    const std::vector<Polygon> faces = MakeHull(points);
    if (faces.size() < 4) value.Fail("These points lie in one plane.");
    return MakeFacets(faces);
}

Facets ReadLathe(const RecipeValue& value, const RecipeValue& part) {
    std::vector<Vector2f> outline;
    BandColors colors;
    std::optional<ColorRGBAf> color;
    for (const RecipeValue& point : value.GetItems(2, kMaxPoints, "two or more points [radius, height]")) {
        const std::vector<RecipeValue> items = point.GetItems(2, 3, "[radius, height] or [radius, height, colour]");
        outline.push_back({items[0].GetNumber(), items[1].GetNumber()});
        if (items.size() > 2) color = items[2].GetColor();
        colors.push_back(color);
    }
    constexpr Vector3f kTurnsFromY[] = {{0, 0, -90}, {0, 0, 0}, {90, 0, 0}};
    const auto axis = part.Find("axis");
    return TransformFacets(CoverSections(TurnOutline(outline, part.GetCount("sides", 3, kMaxSides, 8)), part, colors),
                           QuaternionToMatrix4x4(EulerDegreesToQuaternion(kTurnsFromY[axis ? axis->GetAxis() : 1])));
}

Facets ReadExtrusion(const RecipeValue& value, const RecipeValue& part) {
    std::vector<Vector2f> outline;
    for (const Vector3f& point : value.GetPoints(3, kMaxPoints)) outline.push_back({point.x, point.y});
    const float depth = part.GetNumber("depth", 0);
    if (depth <= 0) part.Fail("Expected a 'depth' above 0.");
    BandColors colors;
    if (const auto rim = part.Find("rim")) colors = {std::nullopt, rim->GetColor()};
    return CoverSections(ExtrudeOutline(outline, depth, ReadBevel(part, depth)), part, colors);
}

Facets ReadRod(const RecipeValue& value, const RecipeValue& part) {
    const std::vector<Vector3f> path = value.GetPoints(2, kMaxPoints);
    const bool isLoop = part.IsSet("loop");
    if (std::ranges::adjacent_find(path) != path.end() || (isLoop && path.front() == path.back()))
        value.Fail("A point stands twice in a row.");
    const auto radius = part.Find("radius");
    if (!radius) part.Fail("Expected a 'radius'.");
    std::vector<float> radii;
    for (const RecipeValue& item : radius->IsList()
                                       ? radius->GetItems(path.size(), path.size(), "a radius for each point")
                                       : std::vector(path.size(), *radius))
        radii.push_back(item.GetNumber());
    const int sides = part.GetCount("sides", 3, kMaxSides, 6);
    return CoverSections(SweepPath(path, radii, sides, part.GetNumber("wide", 1), isLoop), part);
}

Facets ReadLoft(const RecipeValue& value, const RecipeValue& part) {
    Sections sections;
    for (const RecipeValue& section : value.GetItems(2, kMaxPoints, "two or more lists of points"))
        sections.push_back(section.GetPoints(1, kMaxPoints));
    const size_t count = std::ranges::max(sections, {}, &Polygon::size).size();
    for (Polygon& section : sections) {
        if (section.size() == 1) section = Polygon(count, section[0]);
        if (section.size() != count || count < 3) value.Fail("Expected the same three or more points in each section.");
    }
    return CoverSections(sections, part);
}

Facets ReadSheet(const RecipeValue& value, const RecipeValue&) {
    const Polygon points = value.GetPoints(3, kMaxPoints);
    Facets facets;
    for (const auto& [a, b, c] : Triangulate(points)) { // it may be bent
        facets.push_back({{points[a], points[b], points[c]}});
        facets.push_back({{points[c], points[b], points[a]}});
    }
    return facets;
}

} // namespace

std::span<const ModelShape> GetModelShapes() {
    static const ModelShape shapes[] = {
        {{"box", "bevel", "taper"}, &ReadBox},
        {{"ball", "detail"}, &ReadBall},
        {{"hull", "both"}, &ReadHull},
        {{"lathe", "sides", "axis", "open", "loop"}, &ReadLathe},
        {{"extrude", "depth", "bevel", "rim"}, &ReadExtrusion},
        {{"rod", "radius", "sides", "wide", "open", "loop"}, &ReadRod},
        {{"loft", "open", "loop"}, &ReadLoft},
        {{"sheet"}, &ReadSheet},
    };
    return shapes;
}

} // namespace Nuvak
