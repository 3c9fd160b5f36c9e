#include "Runtime/Loading/AwakeObjects.h"

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Utilities/LogReporter.h"

#include <array>

namespace Nuvak {

constexpr size_t kGroupCount = 5;

static size_t GetAwakeGroup(int classID) {
    switch (classID) {
    case GetClassTableEntry("Rigidbody").id: return 1;
    case GameObject::kClassID: return 2;
    case GetClassTableEntry("TerrainData").id: return 3;
    case GetClassTableEntry("MonoBehaviour").id: return 4;
    default: return IsDerivedFromClassID(classID, Component::kClassID) ? 2 : 0;
    }
}

void AwakeObjects(std::span<const ObjectEntry> objects, AwakeMode mode) {
    const KeepDeletedObjects keep; // one may end its own life
    std::array<bool, kGroupCount> isGroupUsed = {};
    for (const ObjectEntry& entry : objects) isGroupUsed[GetAwakeGroup(entry.classID)] = true;
    for (size_t group = 0; group < kGroupCount; ++group) {
        if (!isGroupUsed[group]) continue;
        for (size_t i = 0; i < objects.size(); ++i) {
            const auto& [object, instanceID, classID] = objects[i];
            if (GetAwakeGroup(classID) != group) continue;
            PrefetchObjectAhead(objects, i);
            if (Object::LookUpInstanceID(instanceID) != object) continue;
            const ReportOwner owner(object);
            object->Awake(mode);
        }
    }
}

} // namespace Nuvak
