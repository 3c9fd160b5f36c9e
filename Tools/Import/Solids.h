// The simple solids that models are put together from, as polygons that face outwards.
#pragma once

#include "Tools/Import/PolygonMesh.h"

namespace Nuvak {

/// The smallest convex solid around the points; nothing when they lie in a line. Meant for a few dozen points.
std::vector<Polygon> MakeHull(std::span<const Vector3f> points);

/// Around the origin. `bevel` is cut off every edge; `taper` scales the top in x and z.
std::vector<Polygon> MakeBox(const Vector3f& size, float bevel, Vector2f taper);

/// Of radius 1 and 20 triangles, each cut into four `detail` times.
std::vector<Polygon> MakeBall(int detail);

/// Cross-sections with the same number of points each. A skin over them is a solid.
using Sections = std::vector<Polygon>;

struct Skin {
    std::vector<std::vector<Polygon>> bands; ///< from each section to the next
    Polygon firstCap, lastCap;               ///< empty where the skin ends in a point, or is a loop
};

/// Faces outwards whichever way the sections run. A loop joins the last one to the first.
Skin MakeSkin(Sections sections, bool isLoop);

/// Points (radius, height) turned about the y axis.
Sections TurnOutline(std::span<const Vector2f> outline, int sides);

/// An outline in x and y, from z = -depth / 2 to depth / 2. `bevel` is cut off the edges of both ends.
Sections ExtrudeOutline(std::span<const Vector2f> outline, float depth, float bevel);

/// A tube along a path with a radius for each point, mitred at the bends. Across its path it is `wide` times as thick
/// in the direction that starts nearest to z. Neighbouring points differ.
Sections SweepPath(std::span<const Vector3f> path, std::span<const float> radii, int sides, float wide, bool isLoop);

} // namespace Nuvak
