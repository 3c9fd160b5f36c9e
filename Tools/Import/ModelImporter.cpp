// Wavefront OBJ files. One file is one mesh:
//
//   v x y z [r g b [a]]    a position, with a colour from 0 to 1
//   vt u v, vn x y z       texture coordinates and normals
//   f 1 2 3, f 1/2/3 ...   a polygon, counter-clockwise as seen from its front
//   s 1, s off             faces without normals are smooth within their group, and hard facets without one
//   usemtl NAME            each name is a submesh, in the order in which they first stand
//
// The files' z points at the viewer and the engine's away, so z changes its sign: a model looks the same in both.

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/Import/Importers.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <numeric>
#include <optional>
#include <sstream>

namespace {

/// A corner of a face, by places in the file's lists.
struct Corner {
    size_t position;
    std::optional<size_t> uv, normal;
};

struct Face {
    std::vector<Corner> corners; // clockwise
    Vector3f area;               // stands upright on the face, as long as the face is large
    int smoothingGroup;          // 0 for none
    size_t subMesh;
};

struct Model {
    std::vector<Vector3f> positions, normals;
    std::vector<ColorRGBAf> colors; // of the positions
    std::vector<Vector2f> uvs;
    std::vector<Face> faces;
    std::vector<std::string> materials;
    bool hasColors = false;
};

class ModelReader {
public:
    Model Read(const std::string& text) {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);) {
            ++m_Line;
            line.resize(std::min(line.size(), line.find('#')));
            std::ranges::replace_if(
                line, [](char c) { return c == '\t' || c == '\r'; }, ' ');
            const std::vector<std::string> words = SplitString(line, ' ');
            if (!words.empty()) ReadStatement(words[0], std::span(words).subspan(1));
        }
        if (m_Model.faces.empty()) throw ImportError("This model has no faces.");
        return std::move(m_Model);
    }

private:
    using Words = std::span<const std::string>;

    [[noreturn]] void Fail(const std::string& message) const { throw ImportError(message, m_Line); }

    void ReadStatement(const std::string& keyword, Words words) {
        if (keyword == "v") {
            std::vector<float> v = ReadNumbers(words, {3, 6, 7}, "'v x y z', or with a colour 'v x y z r g b'");
            m_Model.hasColors |= v.size() > 3;
            v.resize(7, 1);
            if (std::any_of(v.begin() + 3, v.end(), [](float channel) { return channel < 0 || channel > 1; }))
                Fail("Expected a colour with numbers from 0 to 1.");
            m_Model.positions.push_back({v[0], v[1], -v[2]});
            m_Model.colors.push_back({v[3], v[4], v[5], v[6]});
        } else if (keyword == "vt") {
            const std::vector<float> v = ReadNumbers(words, {2, 3}, "'vt u v'");
            m_Model.uvs.push_back({v[0], v[1]});
        } else if (keyword == "vn") {
            const std::vector<float> v = ReadNumbers(words, {3}, "'vn x y z'");
            m_Model.normals.push_back(NormalizeSafe(Vector3f{v[0], v[1], -v[2]}));
        } else if (keyword == "f")
            ReadFace(words);
        else if (keyword == "s")
            m_SmoothingGroup = words.empty() ? 0 : words[0] == "on" ? 1 : ParseInt(words[0]);
        else if (keyword == "usemtl")
            m_Material = std::accumulate(words.begin(), words.end(), std::string());
        else if (keyword != "o" && keyword != "g" && keyword != "mtllib" && keyword != "l" && keyword != "p")
            Fail("Expected v, vt, vn, f, s or usemtl, found '" + keyword + "'.");
    }

    template <class T> T ReadNumber(std::string_view word) const {
        T number = 0;
        const auto [end, error] = std::from_chars(word.begin() + word.starts_with('+'), word.end(), number);
        if (error != std::errc() || end != word.end() || !std::isfinite(number))
            Fail("Expected a number, found '" + std::string(word) + "'.");
        return number;
    }

    std::vector<float> ReadNumbers(Words words, std::initializer_list<size_t> counts, const std::string& form) const {
        if (std::ranges::find(counts, words.size()) == counts.end()) Fail("Expected " + form + ".");
        std::vector<float> numbers;
        for (const std::string& word : words) numbers.push_back(ReadNumber<float>(word));
        return numbers;
    }

    /// Counted from 1, or back from the last one so far.
    size_t ReadIndex(const std::string& word, size_t count, const char* kind) const {
        const int64_t number = ReadNumber<int>(word);
        const auto index = static_cast<size_t>(number < 0 ? static_cast<int64_t>(count) + number : number - 1);
        if (index >= count)
            Fail(FormatString("There is no %s %s; %zu stand before this line.", kind, word.c_str(), count));
        return index;
    }

    Corner ReadCorner(const std::string& word) const {
        std::string position, uv, normal;
        std::istringstream parts(word);
        std::getline(std::getline(std::getline(parts, position, '/'), uv, '/'), normal);
        Corner corner{ReadIndex(position, m_Model.positions.size(), "vertex"), {}, {}};
        if (!uv.empty()) corner.uv = ReadIndex(uv, m_Model.uvs.size(), "texture coordinate");
        if (!normal.empty()) corner.normal = ReadIndex(normal, m_Model.normals.size(), "normal");
        return corner;
    }

    void ReadFace(Words words) {
        if (words.size() < 3) Fail("A face has at least three corners.");
        std::vector<std::string>& materials = m_Model.materials;
        const auto subMesh = static_cast<size_t>(std::ranges::find(materials, m_Material) - materials.begin());
        if (subMesh == materials.size()) materials.push_back(m_Material);

        Face face{.corners = {}, .area = {}, .smoothingGroup = m_SmoothingGroup, .subMesh = subMesh};
        for (const std::string& word : words) face.corners.push_back(ReadCorner(word));
        std::reverse(face.corners.begin() + 1, face.corners.end());
        const auto side = [&](size_t i) {
            return m_Model.positions[face.corners[i].position] - m_Model.positions[face.corners[0].position];
        };
        for (size_t i = 2; i < face.corners.size(); ++i) face.area += Cross(side(i - 1), side(i));
        if (!std::isfinite(face.area.LengthSquared())) Fail("This face is too large.");
        m_Model.faces.push_back(std::move(face));
    }

    Model m_Model;
    int m_Line = 0;
    int m_SmoothingGroup = 0;
    std::string m_Material;
};

/// Cuts a polygon into triangles, an ear at a time: a convex corner with no other corner in it.
void AppendTriangles(std::vector<uint32_t> polygon, const Vector3f& normal, std::span<const Vector3f> vertices,
                     std::vector<uint32_t>& triangles) {
    const auto turn = [&](uint32_t a, uint32_t b, uint32_t c) {
        return Dot(Cross(vertices[b] - vertices[a], vertices[c] - vertices[a]), normal);
    };
    const auto isEar = [&](uint32_t a, uint32_t b, uint32_t c) {
        return turn(a, b, c) > 0 && std::ranges::none_of(polygon, [&](uint32_t p) {
                   return p != a && p != b && p != c && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0;
               });
    };
    while (polygon.size() >= 3) {
        // A polygon that crosses itself may have no ear. Any corner does then.
        for (size_t tries = polygon.size(); tries > 0 && !isEar(polygon[0], polygon[1], polygon[2]); --tries)
            std::ranges::rotate(polygon, polygon.begin() + 1);
        triangles.insert(triangles.end(), polygon.begin(), polygon.begin() + 3);
        polygon.erase(polygon.begin() + 1);
    }
}

Mesh* MakeMesh(const Model& model) {
    std::map<std::pair<size_t, int>, Vector3f> smoothAreas; // by position and group
    for (const Face& face : model.faces)
        for (const Corner& corner : face.corners) smoothAreas[{corner.position, face.smoothingGroup}] += face.area;
    const auto getNormal = [&](const Face& face, const Corner& corner) {
        // Some programs write a normal without a length where they know none. It would be black.
        if (corner.normal && model.normals[*corner.normal] != Vector3f::kZero) return model.normals[*corner.normal];
        const Vector3f area = face.smoothingGroup ? smoothAreas[{corner.position, face.smoothingGroup}] : face.area;
        return area.LengthSquared() > 0 ? Normalize(area) : Vector3f::kUp;
    };

    // Corners that are alike in everything share a vertex.
    std::map<std::pair<size_t, std::array<float, 5>>, uint32_t> known;
    std::vector<Vector3f> vertices, normals;
    std::vector<Vector2f> uvs;
    std::vector<ColorRGBAf> colors;
    std::vector<std::vector<uint32_t>> subMeshes(model.materials.size());
    for (const Face& face : model.faces) {
        std::vector<uint32_t> polygon;
        for (const Corner& corner : face.corners) {
            const Vector3f normal = getNormal(face, corner);
            const Vector2f uv = corner.uv ? model.uvs[*corner.uv] : Vector2f();
            const auto [vertex, isNew] =
                known.try_emplace({corner.position, {normal.x, normal.y, normal.z, uv.x, uv.y}}, vertices.size());
            polygon.push_back(vertex->second);
            if (!isNew) continue;
            vertices.push_back(model.positions[corner.position]);
            colors.push_back(model.colors[corner.position]);
            normals.push_back(normal);
            uvs.push_back(uv);
        }
        AppendTriangles(std::move(polygon), face.area, vertices, subMeshes[face.subMesh]);
    }
    if (vertices.size() > Mesh::kMaxVertexCount)
        throw ImportError(FormatString("This model needs %zu vertices; a mesh has room for %d.", vertices.size(),
                                       Mesh::kMaxVertexCount));

    auto* const mesh = CreateObject<Mesh>();
    mesh->SetVertices(vertices);
    mesh->SetNormals(normals);
    if (!model.uvs.empty()) mesh->SetUv(uvs);
    if (model.hasColors) mesh->SetColors(colors);
    mesh->SetSubMeshCount(static_cast<int>(subMeshes.size()));
    for (size_t i = 0; i < subMeshes.size(); ++i) mesh->SetTriangles(subMeshes[i], static_cast<int>(i));
    return mesh;
}

} // namespace

std::vector<Object*> ImportOBJ(const ImportedFile& file) { return {MakeMesh(ModelReader().Read(file.bytes))}; }
