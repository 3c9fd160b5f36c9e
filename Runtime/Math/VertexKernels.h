// The loops that move whole vertices: by the bones of a skin, or by one matrix when small meshes are gathered into one.
//
// Written vertices are packed without gaps: position (3 floats), normal (3 floats), up to five 32-bit words that are
// copied as they are (colour, texture coordinates), tangent (4 floats, of which the last is copied). Normals and
// tangents are turned, not normalised. Every product and every sum is rounded by itself, in a fixed order.
#pragma once

#include "Runtime/Math/Matrix4x4f.h"

#include <cstddef>

namespace Nuvak {

/// What a vertex has beside its position.
struct VertexLayout {
    enum Directions { kNone, kNormal, kNormalAndTangent };

    Directions directions = kNone;
    int extraWords = 0; // 0 to 5

    constexpr size_t GetSize() const {
        constexpr size_t kFloats[] = {3, 6, 10};
        return (kFloats[directions] + static_cast<size_t>(extraWords)) * sizeof(float);
    }
};

/// Moves each vertex by the sum of its bones' matrices times their weights, which are used as they are. There are 1, 2
/// or 4 bones to a vertex; `influences` holds for each vertex their weights (floats), then their indices (32-bit ints),
/// and only the index where there is one bone. `source` is packed as `destination` is.
void SkinVertices(VertexLayout layout, int bonesPerVertex, const Matrix4x4f* bones, const void* influences,
                  const void* source, void* destination, size_t count);

/// Where the parts of the first vertex stand; `stride` bytes on stand those of the next one. The normal follows the
/// position.
struct StridedVertices {
    const void* positions = nullptr;
    const void* extraWords = nullptr;
    const void* tangents = nullptr;
    size_t stride = 0;
};

/// Moves each vertex by one matrix and packs it.
void TransformVertices(VertexLayout layout, const Matrix4x4f& matrix, const StridedVertices& source, void* destination,
                       size_t count);

} // namespace Nuvak
