// In a strip, every three indices that follow each other are a triangle, and every other triangle runs the other way
// round. Three with an index twice are none: they lead from one run of triangles to the next.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Nuvak {

int CountTrianglesInStrip(std::span<const uint16_t> strip);
int CountTrianglesInStrip32(std::span<const uint32_t> strip);

/// Appends the triangles as a list, all turning as the first does.
void StripToTriangles(std::span<const uint16_t> strip, std::vector<uint32_t>& triangles);

/// Makes one strip of a list, in which each triangle keeps its front. False, with `strip` as it was, when there is no
/// triangle or more than two meet at an edge.
bool TrianglesToStrip(std::span<const uint32_t> triangles, std::vector<uint32_t>& strip);

} // namespace Nuvak
