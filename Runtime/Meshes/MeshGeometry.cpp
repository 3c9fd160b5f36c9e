#include "Runtime/Meshes/MeshGeometry.h"

namespace Nuvak {

std::vector<Vector3f> CalculateVertexNormals(std::span<const Vector3f> vertices, std::span<const uint32_t> triangles) {
    std::vector<Vector3f> normals(vertices.size());
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        const uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
        const Vector3f normal = CalculateFaceNormal(vertices[a], vertices[b], vertices[c]);
        for (const uint32_t corner : {a, b, c}) normals[corner] += normal;
    }
    for (Vector3f& normal : normals) normal = NormalizeOrZero(normal);
    return normals;
}

} // namespace Nuvak
