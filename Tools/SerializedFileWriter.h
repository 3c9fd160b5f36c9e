#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

struct SerializedObject {
    int pathID; ///< names the object within its file: above 0, each once
    int classID;
    std::vector<std::byte> bytes; ///< as its class's Transfer function writes them
};

/// The bytes of a serialised file. A pointer with file ID n leads into the n-th of the external files, counted from 1.
/// The remark is for people and tools.
std::vector<std::byte> WriteSerializedFile(std::span<const SerializedObject> objects,
                                           std::span<const std::string> externalPaths = {},
                                           std::string_view remark = {});

} // namespace Nuvak
