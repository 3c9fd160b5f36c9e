// A file of the Data folder while it is being filled.
#pragma once

#include "Runtime/Serialize/PointerConverter.h"
#include "Tools/SerializedFileWriter.h"

#include <map>

namespace Nuvak {

struct ContentNode;

struct OutputFile {
    bool IsBuiltin() const;
    /// Numbers the objects of a tree, behind those that are there.
    void AssignPathIDs(ContentNode& node);
    /// A pointer as this file stores it. The target's file becomes one of the externals.
    SerializedPointer MakePointer(const OutputFile& target, int pathID);
    std::vector<std::byte> Write() const;

    std::string name;
    int nextPathID = 1;
    std::vector<SerializedObject> objects = {};
    std::vector<std::byte> streamedData = {};
    std::vector<std::string> externalPaths = {};
    std::map<int, std::string> assetStarts = {}; ///< by path ID
};

} // namespace Nuvak
