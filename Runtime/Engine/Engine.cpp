#include "Runtime/Engine/Engine.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Engine/Classes.h"
#include "Runtime/Utilities/Thread.h"

#include <vector>

namespace {

/// The end of one object may be that of others, so each is looked up again when its turn comes.
void ForEachLiving(int classID, const auto& visit) {
    std::vector<int> instanceIDs;
    for (const Object* object : Object::FindAllDerivedObjects(classID)) instanceIDs.push_back(object->GetInstanceID());
    for (const int instanceID : instanceIDs)
        if (Object* object = Object::LookUpInstanceID(instanceID)) visit(object);
}

} // namespace

void InitializeEngine() {
    static bool isInitialized = false;
    if (isInitialized) return;
    isInitialized = true;

    RecordMainThread();
    RegisterIncludedClasses();
    InitializeClasses();
    FinishMessageRegistration();
    TagManager::SetupBuiltinTagsAndLayers();
}

void CleanupAllObjects() {
    const auto destroyGameObjects = [](int survivors) {
        ForEachLiving(Nuvak::GameObject::kClassID, [&](Object* gameObject) {
            if (!gameObject->IsPersistent() && !(gameObject->GetHideFlags() & survivors))
                DestroyObjectImmediate(gameObject);
        });
    };
    destroyGameObjects(kSurviveLevelLoads);
    destroyGameObjects(kHideNothing);

    SetObjectSource(nullptr); // from here on nothing may come back
    ForEachLiving(Object::kClassID, [](Object* object) {
        if (!IsDerivedFromClassID(object->GetClassID(), GameManager::kClassID)) Object::DeleteObject(object);
    });
    for (int slot = static_cast<int>(kManagerSlots.size()) - 1; slot >= 0; --slot)
        Object::DeleteObject(GetGameManager(slot));
    ForEachLiving(Object::kClassID, &Object::DeleteObject);
}
