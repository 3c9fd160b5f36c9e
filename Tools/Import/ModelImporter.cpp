// Faceted models from a short text. A .model file is YAML and gives one mesh with its colours in the vertices:
//
//   names: {Frame: e4572e, Rubber: 23262b, Hub: [-22, 0], Head: [14, 20]}
//   parts:
//     - {rod: [Hub, [0, 4], Head], radius: 1.2, at: [0, 0, 3], mirror: z, color: Frame}
//     - {lathe: [[8, -2], [11, -1.5], [11, 1.5], [8, 2]], loop: true, axis: z, sides: 16, at: Hub, color: Rubber}
//     - {parts: [{box: [16, 0.4, 0.4], repeat: {count: 3, turn: 60}}], at: Hub, color: c8ccd0}
//
// x runs to the right, y up and z away from the viewer. A point is [x, y, z], or [x, y] with z = 0. A size is [x, y, z]
// or one number for all three. A colour is rrggbb or rrggbbaa, without '#', which would begin a comment.
//
// The file is one part. A part has one shape, with that shape's options. Outlines may run either way round.
//
//   box: SIZE             around the origin.  bevel: cut off each edge.  taper: scales the top, a number or [x, z]
//   ball: SIZE            by its radius.  detail: 0, 1, 2 or 3 for 20, 80 (the default), 320 or 1280 triangles
//   hull: [POINT, ...]    the convex solid around 4 to 64 points: tanks, noses, wedges.  both: z adds their mirror
//   lathe: [[r, h], ...]  an outline turned about the y axis.  axis: x or z for another.  sides: 8 by default.
//                         [r, h, COLOUR] colours the outline from that point on
//   extrude: [[x, y], ...]  an outline, concave or not, made depth: thick around z = 0.  bevel: cut off both faces'
//                         edges.  rim: the colour of what lies between the bevels
//   rod: [POINT, ...]     a tube from point to point.  radius: to its corners, a number or one for each point.
//                         sides: 6 by default.  wide: makes it so many times as thick in z (in x if it starts along z)
//   loft: [[POINT, ...], ...]  a skin over cross-sections that have the same number of points; or one, for a tip
//   sheet: [POINT, ...]   one polygon, seen from both sides: flags, leaves
//   parts: [PART, ...]    a group
//   like: Models/Pine     another .model file, looked for from this one's folder upwards
//
// Lathes, rods and lofts are closed at their ends, unless  open: true  saves those faces or  loop: true  joins the last
// point to the first, as in a tyre.
//
// Any part may also have these, which apply in this order, however they are written:
//
//   names: {NAME: VALUE}  for colours, numbers, points, outlines and whole parts, in this part and all within it. The
//                         outermost meaning of a name holds, so this is a pine in other colours:
//                         {like: Models/Pine, names: {Needles: 7a8f3c}}
//   rough: SIZE           moves each corner at random, up to so far.  seed: another whole number gives another chance
//   color: COLOUR         of the facets that have none yet; white in the end
//   paint: [u, v]         gives the facets that have none yet this spot of the material's texture; v runs upwards.
//                         [u0, v0, u1, v1] spreads that rectangle over the part's extent in x and y. In a model whose
//                         paints are textures, say  paint:  of a white spot at the top, and of the paint on white parts
//   material: NAME        of the facets that have none yet. Each is a submesh, in the order in which they first stand
//   smooth: true          shades it round, without facets
//   scale: SIZE
//   turn: [x, y, z]       in degrees, as a Transform does; one number turns about z, counter-clockwise
//   at: POINT             moves it
//   mirror: z             adds its mirror image across z = 0; x and y likewise, or a list of them
//   repeat: {count: 5, scale: SIZE, turn: ..., at: POINT}   so many in all, each scaled, turned and moved from the last
//   vary: 0.05            makes each facet lighter or darker at random, up to this share; also follows seed:
//   compressed: true      the whole mesh is stored packed: in fewer bytes, and less exactly

#include "Runtime/Math/Angles.h"
#include "Runtime/Math/Random.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Utilities/Hash.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Tools/Import/Importers.h"
#include "Tools/Import/ModelShapes.h"

#include <algorithm>
#include <map>
#include <utility>

namespace Nuvak {

namespace {

constexpr int kMaxNesting = 32, kMaxRepeats = 1000, kMaxSeed = 1'000'000;
constexpr size_t kMaxFacets = Mesh::kMaxVertexCount;

std::array<float, 3> MakeKey(const Vector3f& point) { return {point.x, point.y, point.z}; }

void Append(Facets& facets, const Facets& more, const RecipeValue& place) {
    if (facets.size() + more.size() > kMaxFacets) place.Fail("This makes more facets than a mesh has room for.");
    facets.insert(facets.end(), more.begin(), more.end());
}

/// Corners that lie together move together. They leave their planes, so all facets become triangles.
void Roughen(Facets& facets, const Vector3f& reach, RandomGenerator& random) {
    std::map<std::array<float, 3>, Vector3f> offsets;
    for (const Facet& whole : std::exchange(facets, {}))
        for (const auto& corners : Triangulate(whole.points)) {
            Facet& triangle = facets.emplace_back(whole);
            triangle.points.clear();
            triangle.uvs.clear();
            for (const size_t corner : corners) {
                const auto [offset, isNew] = offsets.try_emplace(MakeKey(whole.points[corner]));
                if (isNew) offset->second = Scale(random.InsideUnitSphere(), reach);
                triangle.points.push_back(whole.points[corner] + offset->second);
                if (!whole.uvs.empty()) triangle.uvs.push_back(whole.uvs[corner]);
            }
        }
}

void Paint(Facets& facets, const RecipeValue& paint) {
    const std::string form = "[u, v] or [u0, v0, u1, v1]";
    const std::vector<RecipeValue> items = paint.GetItems(2, 4, form);
    if (items.size() == 3) paint.Fail("Expected " + form + ".");

    Vector3f low = Vector3f::kInfinite, high = -Vector3f::kInfinite;
    for (const Facet& facet : facets)
        for (const Vector3f& point : facet.points) low = Min(low, point), high = Max(high, point);
    const auto spread = [&](const Vector3f& point, int axis) {
        const float share = (point[axis] - low[axis]) / std::max(high[axis] - low[axis], kMathEpsilon);
        return Lerp(items[axis].GetNumber(), items[items.size() - 2 + axis].GetNumber(), share);
    };
    for (Facet& facet : facets)
        if (facet.uvs.empty())
            for (const Vector3f& point : facet.points) facet.uvs.push_back({spread(point, 0), spread(point, 1)});
}

void Dress(Facets& facets, const RecipeValue& part) {
    if (const auto paint = part.Find("paint")) Paint(facets, *paint);
    const auto color = part.Find("color"), material = part.Find("material");
    for (Facet& facet : facets) {
        if (color && !facet.color) facet.color = color->GetColor();
        if (material && facet.material.empty()) facet.material = material->GetText().scalar;
        facet.isSmooth |= part.IsSet("smooth");
    }
}

Matrix4x4f ReadPose(const RecipeValue& text) {
    const auto at = text.Find("at"), turn = text.Find("turn"), scale = text.Find("scale");
    Vector3f degrees;
    if (turn) degrees = turn->IsList() ? turn->GetSize() : Vector3f{0, 0, turn->GetNumber()};
    return Matrix4x4f().SetTRS(at ? at->GetPoint() : Vector3f::kZero, EulerDegreesToQuaternion(degrees),
                               scale ? scale->GetSize() : Vector3f::kOne);
}

void Mirror(Facets& facets, const RecipeValue& mirror) {
    for (const RecipeValue& axis : mirror.IsList() ? mirror.GetItems(1, 3, "up to three axes") : std::vector{mirror}) {
        Vector3f scale = Vector3f::kOne;
        scale[axis.GetAxis()] = -1;
        Append(facets, TransformFacets(facets, Matrix4x4f().SetScale(scale)), mirror);
    }
}

void Repeat(Facets& facets, const RecipeValue& repeat) {
    repeat.CheckKeys({"count", "scale", "turn", "at"});
    if (!repeat.Find("count")) repeat.Fail("Expected a 'count'.");
    Facets copy = facets;
    for (int left = repeat.Find("count")->GetCount(1, kMaxRepeats); left > 1; --left) {
        copy = TransformFacets(std::move(copy), ReadPose(repeat));
        Append(facets, copy, repeat);
    }
}

void Vary(Facets& facets, float share, RandomGenerator& random) {
    for (Facet& facet : facets) facet.brightness *= 1 + random.Range(-share, share);
}

class ModelReader {
public:
    explicit ModelReader(const ImportedFile& file) : m_File(file) {}

    Facets ReadPart(const TextNode& text, RecipeValue::Names names, int depth) {
        if (const TextNode* own = text.Find("names")) {
            if (own->kind != TextNode::Kind::Map) throw RecipeMistake{*own, "Expected {NAME: VALUE, ...}."};
            names.insert(names.end(), own->children.begin(), own->children.end());
        }
        const RecipeValue part(text, names);
        if (depth > kMaxNesting) part.Fail("This part stands within itself.");
        RandomGenerator random(HashInt32(static_cast<uint32_t>(part.GetCount("seed", 0, kMaxSeed, 0))));

        m_IsCompressed |= part.IsSet("compressed");
        Facets facets = ReadShape(part, names, depth);
        if (const auto rough = part.Find("rough")) Roughen(facets, rough->GetSize(), random);
        Dress(facets, part);
        facets = TransformFacets(std::move(facets), ReadPose(part));
        if (const auto mirror = part.Find("mirror")) Mirror(facets, *mirror);
        if (const auto repeat = part.Find("repeat")) Repeat(facets, *repeat);
        Vary(facets, part.GetNumber("vary", 0), random);
        return facets;
    }

    bool IsCompressed() const { return m_IsCompressed; }

private:
    Facets ReadShape(const RecipeValue& part, const RecipeValue::Names& names, int depth) {
        const auto checkKeys = [&](std::vector<std::string> keys) {
            keys.insert(keys.end(), {"names", "rough", "seed", "color", "paint", "material", "smooth", "scale", "turn",
                                     "at", "mirror", "repeat", "vary", "compressed"});
            part.CheckKeys(keys);
        };
        std::vector<std::string> shapeNames = {"parts", "like"};
        for (const ModelShape& shape : GetModelShapes()) {
            shapeNames.push_back(shape.keys[0]);
            if (const auto value = part.Find(shape.keys[0])) {
                checkKeys(shape.keys);
                return shape.read(*value, part);
            }
        }
        if (const auto like = part.Find("like")) {
            checkKeys({"like"});
            return ReadPart(ReadLikedFile(*like, "model", m_File), names, depth + 1);
        }
        const auto parts = part.Find("parts");
        checkKeys(parts ? std::vector<std::string>{"parts"} : shapeNames);
        if (!parts) part.Fail("This part has no shape." + SuggestName("", shapeNames));
        Facets facets;
        for (const RecipeValue& item : parts->GetItems(0, kMaxFacets, "a list of parts"))
            Append(facets, ReadPart(item.GetText(), names, depth + 1), item);
        return facets;
    }

    const ImportedFile& m_File;
    bool m_IsCompressed = false;
};

PolygonMesh JoinFacets(const Facets& facets) {
    PolygonMesh model;
    std::map<std::array<float, 3>, size_t> positions;
    for (const Facet& facet : facets) {
        const float shade = facet.brightness;
        const ColorRGBAf color = facet.color.value_or(ColorRGBAf::kWhite) * ColorRGBAf{shade, shade, shade, 1};
        if (!std::isfinite(GetAreaVector(facet.points).LengthSquared())) throw ImportError("This model is too large.");
        PolygonMesh::Face face{.corners = {}, .smoothingGroup = facet.isSmooth, .material = facet.material};
        for (size_t i = 0; i < facet.points.size(); ++i) {
            const auto [position, isNew] = positions.try_emplace(MakeKey(facet.points[i]), positions.size());
            if (isNew) model.positions.push_back(facet.points[i]);
            face.corners.push_back({position->second, color});
            if (!facet.uvs.empty()) face.corners.back().uv = facet.uvs[i];
        }
        model.faces.push_back(std::move(face));
    }
    return model;
}

} // namespace

std::vector<Object*> ImportModel(const ImportedFile& file) {
    const size_t errorsBefore = file.errors.GetMessages().size();
    const TextNode text = ParseText(file.bytes, file.path, file.errors);
    if (file.errors.GetMessages().size() > errorsBefore) return {};
    ModelReader reader(file);
    const Facets facets = reader.ReadPart(text, {}, 0);
    if (file.errors.GetMessages().size() > errorsBefore) return {};
    if (facets.empty()) throw ImportError("This model has no faces.");
    Mesh* const mesh = JoinFacets(facets).MakeMesh();
    mesh->SetCompressed(reader.IsCompressed());
    return {mesh};
}

} // namespace Nuvak
