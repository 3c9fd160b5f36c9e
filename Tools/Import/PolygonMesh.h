// A model as polygons, the form in which importers collect it, and the way from there to a mesh.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector3f.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Nuvak {

class Mesh;

/// Points in order, clockwise as seen from the front. It may be concave.
using Polygon = std::vector<Vector3f>;

/// Stands upright on the front of a polygon and is twice as long as that is large.
Vector3f GetAreaVector(std::span<const Vector3f> polygon);

/// The triangles of a polygon, by places in it.
std::vector<std::array<size_t, 3>> Triangulate(std::span<const Vector3f> polygon);

struct PolygonMesh {
    struct Corner {
        size_t position; ///< in `positions`
        std::optional<ColorRGBAf> color = {};
        std::optional<Vector2f> uv = {};
        std::optional<Vector3f> normal = {};
    };

    struct Face {
        std::vector<Corner> corners; ///< clockwise
        int smoothingGroup;          ///< faces of one group share their normals where they meet; 0 for a hard facet
        std::string material;        ///< each name is a submesh, in the order in which they first stand
    };

    std::vector<Vector3f> positions;
    std::vector<Face> faces;

    Polygon GetPolygon(const Face& face) const;

    /// It has colours and texture coordinates when any corner does. Throws ImportError when it would be too large.
    Mesh* MakeMesh() const;
};

} // namespace Nuvak
