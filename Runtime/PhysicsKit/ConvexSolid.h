// The corners and faces of a box or a hull, with its pose applied. Only sources of this room include it.
#pragma once

#include <LinearMath/btTransform.h>

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class btConvexHullShape;
class btConvexPolyhedron;
class btConvexShape;

namespace Nuvak {

struct CollisionMeshData;

struct ConvexSolid {
    struct Face {
        btVector3 normal;
        btScalar offset;
        std::span<const int> around; ///< its corners, by their places in `corners`
    };
    std::vector<btVector3> corners;
    std::vector<Face> faces;
    std::vector<btVector3> edges; ///< their directions, each once
    btScalar size = 0;            ///< from corner to corner of its bounds

    /// Replaces all. Keeps the memory. The faces refer to the shape.
    void Take(const btConvexShape& shape, const btTransform& pose);

    /// The one that looks most against the direction.
    const Face& FaceAgainst(const btVector3& direction) const;

    /// As triangles, in its own space.
    static std::shared_ptr<const CollisionMeshData> CookSurface(const btConvexShape& shape);

private:
    void TakeBox(const btVector3& halfExtents, const btTransform& pose);
    void TakeHull(const btConvexPolyhedron& hull, const btTransform& pose);
};

/// Finds the faces of a new hull, each with all its corners.
void FindFaces(btConvexHullShape& hull);

} // namespace Nuvak
