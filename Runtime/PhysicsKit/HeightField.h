// Ground as a grid of heights. It is cooked into a collision mesh that keeps just the samples.
#pragma once

#include "Runtime/Math/Vector3f.h"

#include <cstdint>
#include <span>

namespace Nuvak {

class MemoryStream;

/// Sample `x * countZ + z` is the point (x, sample, z) times the scale. Each cell is cut in two from its lowest x and z
/// to its highest.
struct HeightFieldDescription {
    int countX = 0, countZ = 0;
    std::span<const int16_t> samples; ///< those that are missing count as 0
    Vector3f scale;
};

/// For CollisionMesh::Create. False, with an error reported and nothing stored, for counts or a scale out of range.
bool CookHeightField(const HeightFieldDescription& field, MemoryStream& stream);

} // namespace Nuvak
