// Sounds that are streamed from disk lie beside their serialised file, one after the other in a file of their own. In
// place of its bytes such a clip stores their number and where they begin.
#pragma once

#include "Tools/ClassLayouts.h"

namespace Nuvak {

// Both leave the bytes of any other object as they are.
void MoveStreamedDataOut(const ClassLayout& layout, std::vector<std::byte>& object,
                         std::vector<std::byte>& streamedData);
/// Throws std::runtime_error when they aren't there.
void MoveStreamedDataBack(const ClassLayout& layout, std::vector<std::byte>& object,
                          std::span<const std::byte> streamedData);

} // namespace Nuvak
