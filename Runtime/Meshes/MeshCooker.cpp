#include "Runtime/Meshes/MeshCooker.h"

#include "Runtime/PhysicsKit/MemoryStream.h"

namespace Nuvak {

std::shared_ptr<const CollisionMesh> MeshCooker::GetShared(Geometry geometry, bool convex) {
    std::shared_ptr<const CollisionMesh>& shared = convex ? m_Hull : m_Triangles;
    if (!shared) shared = Cook(geometry, convex);
    return shared;
}

std::shared_ptr<const CollisionMesh> MeshCooker::Cook(Geometry geometry, bool convex, const Matrix4x4f& scale,
                                                      bool mirrors) {
    if (geometry.triangles.empty()) return nullptr;
    std::vector<Vector3f> points(geometry.vertices.size());
    TransformDirections3x3(scale, geometry.vertices.data(), points.data(), points.size());
    MemoryStream stream;
    if (!CollisionMesh::Cook({points, geometry.triangles, convex, mirrors}, stream)) return nullptr;
    return CollisionMesh::Create(stream);
}

void MeshCooker::GeometryChanged() {
    m_Triangles = m_Hull = nullptr;
    ++m_Revision;
}

} // namespace Nuvak
