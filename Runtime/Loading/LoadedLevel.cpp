#include "Runtime/Loading/LoadedLevel.h"

#include "Runtime/BaseClasses/Object.h"

namespace Nuvak {

LoadedLevelState& GetLoadedLevelState() {
    static LoadedLevelState state;
    return state;
}

void KeepAcrossLevelLoads(const Object& object) {
    GetLoadedLevelState().keptInstanceIDs.insert(object.GetInstanceID());
}

} // namespace Nuvak
