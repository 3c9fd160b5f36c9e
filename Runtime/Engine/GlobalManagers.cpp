#include "Runtime/Engine/GlobalManagers.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

namespace {

bool HasSlotClass(int slot) { return FindRegisteredClass(GetManagerSlotClassID(slot)); }

GameManager* LoadManager(const std::string& path, int slot) {
    Object* object = FindOrLoadObject(GetPersistentManager()->GetInstanceIDOfStoredObject(path, slot + 1));
    const bool isOfSlot = object && IsDerivedFromClassID(object->GetClassID(), GetManagerSlotClassID(slot));
    return isOfSlot ? static_cast<GameManager*>(object) : nullptr;
}

/// Names each manager of the project that isn't in memory exactly once.
std::string ValidateManagerTable() {
    std::string error;
    for (int slot = 0; slot < kFirstLevelManagerSlot; ++slot) {
        if (!HasSlotClass(slot)) continue;
        const int classID = GetManagerSlotClassID(slot);
        if (const size_t count = Object::FindAllDerivedObjects(classID).size(); count != 1)
            error += (count == 0 ? " Missing " : " Too many instances of ") + std::string(ClassIDToName(classID));
    }
    return error;
}

} // namespace

std::string PreloadGlobalManagers(const std::string& path) {
    for (const std::string_view name :
         {"PlayerSettings", "InputManager", "BuildSettings", "RenderManager", "QualitySettings"}) {
        const int slot = FindManagerSlot(GetClassTableEntry(name).id);
        if (!HasSlotClass(slot)) continue;
        SetGameManager(slot, LoadManager(path, slot));
        if (!GetGameManager(slot)) return FormatString("Could not preload global game manager #%i", slot);
    }
    return {};
}

std::string PlayerLoadGlobalManagers(const std::string& path) {
    for (int slot = 0; slot < kFirstLevelManagerSlot; ++slot) {
        if (!HasSlotClass(slot)) continue;
        const int storedClassID = GetPersistentManager()->GetStoredClassID(path, slot + 1);
        const bool isStored =
            FindRegisteredClass(storedClassID) && IsDerivedFromClassID(storedClassID, GlobalGameManager::kClassID);
        SetGameManager(slot, isStored ? LoadManager(path, slot) : CreateGameManager(GetManagerSlotClassID(slot)));
        if (!GetGameManager(slot)) return FormatString("Could not load global game manager #%i", slot);
    }
    if (const std::string error = ValidateManagerTable(); !error.empty()) return "PlayerLoadGlobalManagers: " + error;
    GetPersistentManager()->ReserveInstanceIDRange();
    return {};
}

GameManager* CreateGameManager(int classID) {
    auto* manager = static_cast<GameManager*>(Object::CreateObjectOfClass(classID));
    manager->ResetToDefaults();
    manager->Awake(kAwakeCreated);
    return manager;
}

void FillLevelManagerSlots() {
    for (int slot = kFirstLevelManagerSlot; slot < std::ssize(kManagerSlots); ++slot) {
        if (!HasSlotClass(slot)) continue;
        const int classID = GetManagerSlotClassID(slot);
        const std::vector<Object*> managers = Object::FindAllDerivedObjects(classID);
        if (managers.size() > 1)
            ReportMessage("Multiple managers are loaded of type: " + std::string(ClassIDToName(classID)));
        SetGameManager(slot, managers.empty() ? CreateGameManager(classID) : static_cast<GameManager*>(managers[0]));
    }
}

} // namespace Nuvak
