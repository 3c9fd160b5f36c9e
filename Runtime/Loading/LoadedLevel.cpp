#include "Runtime/Loading/LoadedLevel.h"

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Utilities/PerPlayer.h"

namespace Nuvak {

LoadedLevelState& GetLoadedLevelState() {
    static PerPlayer<LoadedLevelState> state;
    return *state;
}

void KeepAcrossLevelLoads(const Object& object) {
    GetLoadedLevelState().keptInstanceIDs.insert(object.GetInstanceID());
}

} // namespace Nuvak
