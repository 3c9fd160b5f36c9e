#include "Runtime/BaseClasses/ClassRegistry.h"

#include <array>
#include <bitset>

namespace {

struct Registry {
    std::array<RegisteredClass, kClassIDBound> classes = {};
    std::array<std::bitset<kClassIDBound>, kClassIDBound> bases = {}; // of each class, itself included
};

Registry& GetRegistry() {
    static Registry registry;
    return registry;
}

bool IsClassID(int classID) { return classID >= 0 && classID < kClassIDBound; }

} // namespace

const RegisteredClass* FindRegisteredClass(int classID) {
    if (!IsClassID(classID)) return nullptr;
    const RegisteredClass& record = GetRegistry().classes[static_cast<size_t>(classID)];
    return record.entry ? &record : nullptr;
}

std::string_view ClassIDToName(int classID) {
    const RegisteredClass* record = FindRegisteredClass(classID);
    return record ? record->entry->name : "";
}

int ClassNameToID(std::string_view name) {
    for (const ClassTableEntry& entry : kClassTable)
        if (entry.name == name) return FindRegisteredClass(entry.id) ? entry.id : -1;
    return -1;
}

bool IsDerivedFromClassID(int classID, int baseClassID) {
    return GetRegistry().bases[static_cast<size_t>(classID)][static_cast<size_t>(baseClassID)];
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
    Registry& registry = GetRegistry();
    registry.classes[classID] = record;
    if (record.baseID >= 0) registry.bases[classID] = registry.bases[static_cast<size_t>(record.baseID)];
    registry.bases[classID].set(classID);
}

void InitializeClasses() {
    for (const RegisteredClass& record : GetRegistry().classes)
        if (record.initialize) record.initialize();
}
