#include "Runtime/BaseClasses/ClassRegistry.h"

namespace Nuvak {

constinit std::array<std::bitset<kClassIDBound>, kClassIDBound> classBases = {};
constinit std::array<RegisteredClass, kClassIDBound> registeredClasses = {};

std::string_view ClassIDToName(int classID) {
    const RegisteredClass* record = FindRegisteredClass(classID);
    return record ? record->entry->name : "";
}

int ClassNameToID(std::string_view name) {
    for (const ClassTableEntry& entry : kClassTable)
        if (entry.name == name) return FindRegisteredClass(entry.id) ? entry.id : -1;
    return -1;
}

std::vector<int> CollectDerivedClassIDs(int baseClassID, bool onlyConcrete) {
    std::vector<int> result;
    for (int classID = 0; classID < kClassIDBound; ++classID) {
        const RegisteredClass* record = FindRegisteredClass(classID);
        if (record && IsDerivedFromClassID(classID, baseClassID) && !(onlyConcrete && record->entry->isAbstract))
            result.push_back(classID);
    }
    return result;
}

void AddToClassRegistry(const RegisteredClass& record) {
    const auto classID = static_cast<size_t>(record.entry->id);
    registeredClasses[classID] = record;
    if (record.baseID >= 0) classBases[classID] = classBases[static_cast<size_t>(record.baseID)];
    classBases[classID].set(classID);
}

void InitializeClasses() {
    for (const RegisteredClass& record : registeredClasses)
        if (record.initialize) record.initialize();
}

} // namespace Nuvak
