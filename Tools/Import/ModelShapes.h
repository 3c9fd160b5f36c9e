// The shapes of a model's text, from their values to facets. ModelImporter.cpp describes the notation.
#pragma once

#include "Runtime/Math/Matrix4x4f.h"
#include "Tools/Import/PolygonMesh.h"
#include "Tools/Import/RecipeValues.h"

namespace Nuvak {

/// A polygon of a model. What a part leaves open, the parts around it may fill in.
struct Facet {
    Polygon points;
    std::optional<ColorRGBAf> color = {};
    float brightness = 1;
    std::vector<Vector2f> uvs = {}; ///< one for each point, or none
    std::string material = {};
    bool isSmooth = false;
};

using Facets = std::vector<Facet>;

/// They face outwards afterwards too, even when the matrix mirrors.
Facets TransformFacets(Facets facets, const Matrix4x4f& matrix);

struct ModelShape {
    std::vector<std::string> keys; ///< its name, then its options
    Facets (*read)(const RecipeValue& value, const RecipeValue& part);
};

std::span<const ModelShape> GetModelShapes();

} // namespace Nuvak
