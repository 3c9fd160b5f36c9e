#include "Tools/OutputFile.h"

#include "Runtime/Loading/PersistentManager.h"
#include "Tools/ContentTree.h"

namespace Nuvak {

bool OutputFile::IsBuiltin() const { return name == kBuiltinResourcesFile; }

void OutputFile::AssignPathIDs(ContentNode& node) {
    for (ContentObject& object : node.objects) object.pathID = nextPathID++;
    for (const auto& child : node.children) AssignPathIDs(*child);
}

SerializedPointer OutputFile::MakePointer(const OutputFile& target, int pathID) {
    if (&target == this) return {.fileID = 0, .pathID = pathID};
    const std::string path(target.IsBuiltin() ? kBuiltinResourcesPath : target.name);
    auto external = std::ranges::find(externalPaths, path);
    if (external == externalPaths.end()) external = externalPaths.insert(external, path);
    return {.fileID = static_cast<int>(external - externalPaths.begin()) + 1, .pathID = pathID};
}

std::vector<std::byte> OutputFile::Write() const {
    std::string remark; // tells `data show` which objects belong to which asset
    for (const auto& [pathID, path] : assetStarts) remark += std::to_string(pathID) + " " + path + "\n";
    return WriteSerializedFile(objects, externalPaths, remark);
}

} // namespace Nuvak
