// Which classes of the class table this program can make, and which derive from which. Filled once at start-up, before
// any object exists; from then on it doesn't change and any thread may ask.
#pragma once

#include "Runtime/BaseClasses/ClassTable.h"

#include <array>
#include <bitset>
#include <cstddef>
#include <string_view>
#include <vector>

namespace Nuvak {

class Object;

struct RegisteredClass {
    const ClassTableEntry* entry;
    int baseID;           ///< -1 for Object
    Object* (*create)();  ///< null for an abstract class
    void (*initialize)(); ///< registers the class's message callbacks; null without
    size_t instanceSize;
};

/// By class ID; those that aren't registered have no entry.
extern std::array<RegisteredClass, kClassIDBound> registeredClasses;

/// The record of a registered class, or null. Takes any number.
inline const RegisteredClass* FindRegisteredClass(int classID) {
    const auto index = static_cast<size_t>(classID);
    return index < registeredClasses.size() && registeredClasses[index].entry ? &registeredClasses[index] : nullptr;
}

/// Empty for a class that isn't registered.
std::string_view ClassIDToName(int classID);
/// -1 for a class that isn't registered.
int ClassNameToID(std::string_view name);

/// The bases of each class, itself included.
extern std::array<std::bitset<kClassIDBound>, kClassIDBound> classBases;

/// Whether a class is the other or derives from it.
inline bool IsDerivedFromClassID(int classID, int baseClassID) {
    return classBases[static_cast<size_t>(classID)][static_cast<size_t>(baseClassID)];
}

/// The registered classes that are the given one or derive from it, in ascending order.
std::vector<int> CollectDerivedClassIDs(int baseClassID, bool onlyConcrete);

void AddToClassRegistry(const RegisteredClass& record);

/// Calls the initialise functions of all registered classes, in ascending order of their IDs.
void InitializeClasses();

/// Registers a class and the classes that it derives from.
template <class T> void RegisterClass() {
    if (FindRegisteredClass(T::kClassID)) return;
    constexpr const ClassTableEntry& entry = GetClassTableEntry(T::kClassID);
    RegisteredClass record{
        .entry = &entry, .baseID = -1, .create = nullptr, .initialize = nullptr, .instanceSize = sizeof(T)};
    if constexpr (requires { typename T::Super; }) {
        static_assert(GetClassTableEntry(entry.base).id == T::Super::kClassID, "The class table names another base");
        RegisterClass<typename T::Super>();
        record.baseID = T::Super::kClassID;
    }
    if constexpr (!entry.isAbstract) record.create = []() -> Object* { return new T; };
    if constexpr (requires { T::InitializeClass(); }) record.initialize = &T::InitializeClass;
    AddToClassRegistry(record);
}

template <class... Classes> void RegisterClasses() { (RegisterClass<Classes>(), ...); }

} // namespace Nuvak
