#include "Runtime/PhysicsKit/ConvexSolid.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/CollisionMeshData.h"
#include "Runtime/PhysicsKit/MemoryStream.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

/// Along the normal, with the face's area as its length.
btVector3 AreaOf(const btConvexPolyhedron& hull, const btFace& face) {
    const auto cornerAt = [&](int i) -> const btVector3& { return hull.m_vertices[face.m_indices[i]]; };
    btVector3 result(0, 0, 0);
    for (int i = 1; i + 1 < face.m_indices.size(); ++i)
        result += (cornerAt(i) - cornerAt(0)).cross(cornerAt(i + 1) - cornerAt(0)) / 2;
    return result.dot(btVector3(face.m_plane[0], face.m_plane[1], face.m_plane[2])) < 0 ? -result : result;
}

btFace MakeFace(const btConvexPolyhedron& hull, std::vector<int> corners, const btVector3& normal) {
    std::ranges::sort(corners);
    corners.erase(std::ranges::unique(corners).begin(), corners.end());
    btVector3 across, along, middle(0, 0, 0);
    btPlaneSpace1(normal, across, along);
    for (const int corner : corners) middle += hull.m_vertices[corner] / static_cast<btScalar>(corners.size());
    std::ranges::sort(corners, {}, [&](int corner) {
        const btVector3 out = hull.m_vertices[corner] - middle;
        return std::atan2(out.dot(along), out.dot(across));
    });
    btFace face;
    for (int i = 0; i < 3; ++i) face.m_plane[i] = normal[i];
    face.m_plane[3] = -normal.dot(middle);
    for (const int corner : corners) face.m_indices.push_back(corner);
    return face;
}

} // namespace

/// Bullet rounds the corners, and then leaves most faces in triangles when they lie askew in their hull. What lies on
/// such a face would stand on one of the triangles only, and tip over.
void FindFaces(btConvexHullShape& shape) {
    constexpr btScalar kSameSide = 0.9f;     // the cosine between two triangles of a face: narrow ones are rough
    constexpr btScalar kRoundedPart = 5e-4f; // of the hull's size, by which corners may be off their face
    // Another shape finds them, since Bullet loses memory when faces take the place of others.
    btConvexHullShape finder(&shape.getUnscaledPoints()->x(), shape.getNumPoints());
    finder.setMargin(0);
    finder.initializePolyhedralFeatures();
    const btConvexPolyhedron& found = *finder.getConvexPolyhedron();
    const btScalar tolerance = kRoundedPart * found.mE.length();

    std::vector<btVector3> areas;
    std::vector<int> parts; // of faces, the largest first: they know best where their face lies
    for (int i = 0; i < found.m_faces.size(); ++i) {
        areas.push_back(AreaOf(found, found.m_faces[i]));
        if (areas.back().length2() > 0) parts.push_back(i);
    }
    std::ranges::stable_sort(parts, std::greater(), [&](int part) { return areas[part].length2(); });

    btConvexPolyhedron joined;
    joined.m_vertices = found.m_vertices;
    while (!parts.empty()) {
        const int largest = parts[0];
        const btVector3 normal = areas[largest].normalized();
        const btVector3 onFace = found.m_vertices[found.m_faces[largest].m_indices[0]];
        btVector3 area(0, 0, 0);
        std::vector<int> corners;
        std::erase_if(parts, [&](int part) {
            const btAlignedObjectArray<int>& indices = found.m_faces[part].m_indices;
            const std::span around(&indices[0], static_cast<size_t>(indices.size()));
            const auto isOnPlane = [&](int corner) {
                return std::abs(normal.dot(found.m_vertices[corner] - onFace)) <= tolerance;
            };
            const bool isSameSide = normal.dot(areas[part]) >= kSameSide * areas[part].length();
            if (part != largest && !(isSameSide && std::ranges::all_of(around, isOnPlane))) return false;
            area += areas[part];
            corners.insert(corners.end(), around.begin(), around.end());
            return true;
        });
        joined.m_faces.push_back(MakeFace(found, std::move(corners), area.normalized()));
    }
    if (joined.m_faces.size() == 0 || joined.m_faces.size() == found.m_faces.size())
        return shape.setPolyhedralFeatures(const_cast<btConvexPolyhedron&>(found)); // which Bullet only copies
    joined.initialize();
    shape.setPolyhedralFeatures(joined);
}

void ConvexSolid::Take(const btConvexShape& shape, const btTransform& pose) {
    if (shape.getShapeType() == BOX_SHAPE_PROXYTYPE)
        TakeBox(static_cast<const btBoxShape&>(shape).getHalfExtentsWithMargin(), pose);
    else
        TakeHull(*static_cast<const btPolyhedralConvexShape&>(shape).getConvexPolyhedron(), pose);
}

void ConvexSolid::TakeBox(const btVector3& half, const btTransform& pose) {
    // Bit 0, 1 and 2 of a corner say on which side of x, y and z it is. The faces lie across x, y and z, each time the
    // lower one first.
    static constexpr int kAround[6][4] = {{0, 2, 6, 4}, {1, 3, 7, 5}, {0, 4, 5, 1},
                                          {2, 6, 7, 3}, {0, 1, 3, 2}, {4, 5, 7, 6}};
    size = 2 * half.length();
    corners.resize(8);
    faces.resize(6);
    edges.resize(3);
    btVector3 toFace[3];
    for (int axis = 0; axis < 3; ++axis) {
        const btVector3 direction = pose.getBasis().getColumn(axis);
        const btScalar middle = direction.dot(pose.getOrigin());
        toFace[axis] = direction * half[axis];
        edges[axis] = direction;
        faces[2 * axis] = {-direction, half[axis] - middle, kAround[2 * axis]};
        faces[2 * axis + 1] = {direction, half[axis] + middle, kAround[2 * axis + 1]};
    }
    for (int i = 0; i < 4; ++i) {
        const btVector3 toEdge = (i & 1 ? toFace[0] : -toFace[0]) + (i & 2 ? toFace[1] : -toFace[1]);
        corners[i] = toEdge - toFace[2] + pose.getOrigin();
        corners[i + 4] = toEdge + toFace[2] + pose.getOrigin();
    }
}

void ConvexSolid::TakeHull(const btConvexPolyhedron& hull, const btTransform& pose) {
    size = hull.mE.length();
    corners.clear();
    faces.clear();
    edges.clear();
    for (int i = 0; i < hull.m_vertices.size(); ++i) corners.push_back(pose * hull.m_vertices[i]);
    for (int i = 0; i < hull.m_uniqueEdges.size(); ++i) edges.push_back(pose.getBasis() * hull.m_uniqueEdges[i]);
    for (int i = 0; i < hull.m_faces.size(); ++i) {
        const btFace& face = hull.m_faces[i];
        const std::span around(&face.m_indices[0], static_cast<size_t>(face.m_indices.size()));
        const btVector3 normal = pose.getBasis() * btVector3(face.m_plane[0], face.m_plane[1], face.m_plane[2]);
        faces.push_back({normal, normal.dot(corners[around[0]]), around});
    }
}

const ConvexSolid::Face& ConvexSolid::FaceAgainst(const btVector3& direction) const {
    const Face* result = &faces[0];
    btScalar least = result->normal.dot(direction);
    for (const Face& face : faces)
        if (const btScalar agreement = face.normal.dot(direction); agreement < least) {
            least = agreement;
            result = &face;
        }
    return *result;
}

std::shared_ptr<const CollisionMeshData> ConvexSolid::CookSurface(const btConvexShape& shape) {
    ConvexSolid solid;
    solid.Take(shape, btTransform::getIdentity());
    std::vector<Vector3f> points;
    for (const btVector3& corner : solid.corners) points.push_back(FromBullet(corner));

    std::vector<uint32_t> triangles;
    for (const Face& face : solid.faces)
        for (size_t i = 1; i + 1 < face.around.size(); ++i) {
            const auto a = static_cast<uint32_t>(face.around[0]);
            auto b = static_cast<uint32_t>(face.around[i]), c = static_cast<uint32_t>(face.around[i + 1]);
            const btVector3 area = (solid.corners[b] - solid.corners[a]).cross(solid.corners[c] - solid.corners[a]);
            if (area.dot(face.normal) < 0) std::swap(b, c);
            triangles.insert(triangles.end(), {a, b, c});
        }
    MemoryStream stream;
    CollisionMesh::Cook({points, triangles}, stream);
    std::shared_ptr<CollisionMeshData> surface = CollisionMeshData::Read(stream);
    if (surface) surface->isSolid = true;
    return surface;
}

} // namespace Nuvak
