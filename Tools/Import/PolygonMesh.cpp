#include "Tools/Import/PolygonMesh.h"

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/Import/Importers.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace Nuvak {

Vector3f GetAreaVector(std::span<const Vector3f> polygon) {
    Vector3f area;
    for (size_t i = 2; i < polygon.size(); ++i) area += Cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
    return area;
}

// Cuts off an ear at a time: a convex corner with no other corner in it.
std::vector<std::array<size_t, 3>> Triangulate(std::span<const Vector3f> polygon) {
    const Vector3f normal = GetAreaVector(polygon);
    std::vector<size_t> left(polygon.size());
    std::iota(left.begin(), left.end(), 0);
    const auto turn = [&](const Vector3f& a, const Vector3f& b, const Vector3f& c) {
        return Dot(Cross(b - a, c - a), normal);
    };
    const auto isEar = [&](const Vector3f& a, const Vector3f& b, const Vector3f& c) {
        return turn(a, b, c) > 0 && std::ranges::none_of(left, [&](size_t other) {
                   const Vector3f& p = polygon[other];
                   return p != a && p != b && p != c && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0;
               });
    };
    std::vector<std::array<size_t, 3>> triangles;
    while (left.size() >= 3) {
        // A polygon that crosses itself may have no ear. Any corner does then.
        for (size_t tries = left.size(); tries > 0 && !isEar(polygon[left[0]], polygon[left[1]], polygon[left[2]]);
             --tries)
            std::ranges::rotate(left, left.begin() + 1);
        triangles.push_back({left[0], left[1], left[2]});
        left.erase(left.begin() + 1);
    }
    return triangles;
}

Polygon PolygonMesh::GetPolygon(const Face& face) const {
    Polygon polygon;
    for (const Corner& corner : face.corners) polygon.push_back(positions[corner.position]);
    return polygon;
}

namespace {

class MeshBuilder {
public:
    explicit MeshBuilder(const PolygonMesh& source) : m_Source(source) {
        for (const PolygonMesh::Face& face : source.faces) {
            if (face.smoothingGroup == 0) continue;
            const Vector3f area = GetAreaVector(source.GetPolygon(face));
            for (const auto& corner : face.corners) m_SmoothAreas[{corner.position, face.smoothingGroup}] += area;
        }
    }

    Mesh* Build() {
        for (const PolygonMesh::Face& face : m_Source.faces) AddFace(face);
        if (m_Vertices.size() > Mesh::kMaxVertexCount)
            throw ImportError(FormatString("This model needs %zu vertices; a mesh has room for %d.", m_Vertices.size(),
                                           Mesh::kMaxVertexCount));

        auto* const mesh = CreateObject<Mesh>();
        mesh->SetVertices(m_Vertices);
        mesh->SetNormals(m_Normals);
        if (m_HasUvs) mesh->SetUv(m_Uvs);
        if (m_HasColors) mesh->SetColors(m_Colors);
        mesh->SetSubMeshCount(static_cast<int>(m_SubMeshes.size()));
        for (size_t i = 0; i < m_SubMeshes.size(); ++i)
            mesh->SetTriangles(m_SubMeshes[i].triangles, static_cast<int>(i));
        return mesh;
    }

private:
    struct SubMesh {
        std::string material;
        std::vector<uint32_t> triangles = {};
    };

    void AddFace(const PolygonMesh::Face& face) {
        const Polygon polygon = m_Source.GetPolygon(face);
        const Vector3f area = GetAreaVector(polygon);
        std::vector<uint32_t> vertices;
        for (const PolygonMesh::Corner& corner : face.corners)
            vertices.push_back(
                AddVertex(corner, face.smoothingGroup ? m_SmoothAreas[{corner.position, face.smoothingGroup}] : area));

        auto subMesh = std::ranges::find(m_SubMeshes, face.material, &SubMesh::material);
        if (subMesh == m_SubMeshes.end()) subMesh = m_SubMeshes.insert(subMesh, {face.material});
        for (const auto& triangle : Triangulate(polygon))
            for (const size_t corner : triangle) subMesh->triangles.push_back(vertices[corner]);
    }

    /// Corners that are alike in everything share a vertex.
    uint32_t AddVertex(const PolygonMesh::Corner& corner, const Vector3f& area) {
        const Vector3f normal = corner.normal.value_or(area.LengthSquared() > 0 ? Normalize(area) : Vector3f::kUp);
        const Vector2f uv = corner.uv.value_or(Vector2f::kZero);
        const ColorRGBAf color = corner.color.value_or(ColorRGBAf::kWhite);
        m_HasUvs |= corner.uv.has_value();
        m_HasColors |= corner.color.has_value();
        const auto [vertex, isNew] = m_Known.try_emplace(
            {corner.position, {normal.x, normal.y, normal.z, uv.x, uv.y, color.r, color.g, color.b, color.a}},
            m_Vertices.size());
        if (isNew) {
            m_Vertices.push_back(m_Source.positions[corner.position]);
            m_Normals.push_back(normal);
            m_Uvs.push_back(uv);
            m_Colors.push_back(color);
        }
        return vertex->second;
    }

    const PolygonMesh& m_Source;
    std::map<std::pair<size_t, int>, Vector3f> m_SmoothAreas; // by position and group
    std::map<std::pair<size_t, std::array<float, 9>>, uint32_t> m_Known;
    std::vector<Vector3f> m_Vertices, m_Normals;
    std::vector<Vector2f> m_Uvs;
    std::vector<ColorRGBAf> m_Colors;
    std::vector<SubMesh> m_SubMeshes;
    bool m_HasUvs = false, m_HasColors = false;
};

} // namespace

Mesh* PolygonMesh::MakeMesh() const { return MeshBuilder(*this).Build(); }

} // namespace Nuvak
