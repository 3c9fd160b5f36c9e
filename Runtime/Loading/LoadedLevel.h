#pragma once

#include <set>

namespace Nuvak {

class Object;

/// Which level is the scene, and what stays when another one replaces it.
struct LoadedLevelState {
    int index = -1;
    std::set<int> keptInstanceIDs;
};

LoadedLevelState& GetLoadedLevelState();

/// The object stays, and all that it reaches through strong references.
void KeepAcrossLevelLoads(const Object& object);

} // namespace Nuvak
