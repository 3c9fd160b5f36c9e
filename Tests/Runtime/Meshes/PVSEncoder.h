// Makes the visibility data that a level stores. It knows the format, not the decoder, and doesn't try to be short.
#pragma once

#include "Runtime/Meshes/PVSData.h"

#include <string>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

struct PVSDescription {
    std::vector<std::string> matrix; ///< rows, with '#' for a column that is seen
    std::vector<int> cellRows, objectColumns;
    std::vector<uint32_t> objectIDs;
    MinMaxAABB bounds;
    std::vector<PVSNode> cellTree, regionTree;
    uint32_t version = 5;
};

std::string EncodePVS(const PVSDescription& description);

} // namespace Tests
} // namespace Nuvak
