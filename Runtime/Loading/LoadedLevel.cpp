#include "Runtime/Loading/LoadedLevel.h"

#include "Runtime/BaseClasses/Object.h"

LoadedLevelState& GetLoadedLevelState() {
    static LoadedLevelState state;
    return state;
}

void KeepAcrossLevelLoads(const Object& object) {
    GetLoadedLevelState().keptInstanceIDs.insert(object.GetInstanceID());
}
