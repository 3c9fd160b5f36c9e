#include "Runtime/Engine/Engine.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Engine/Classes.h"
#include "Runtime/Loading/GarbageCollectSharedAssets.h"
#include "Runtime/Utilities/Thread.h"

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
        ForEachLiving<Nuvak::GameObject>([&](Nuvak::GameObject& gameObject) {
            if (!gameObject.IsPersistent() && !(gameObject.GetHideFlags() & survivors))
                DestroyObjectImmediate(&gameObject);
        });
    };
    destroyGameObjects(kDontSave);
    destroyGameObjects(kHideNothing);

    SetObjectSource(nullptr); // from here on nothing may come back
    UnloadObjects(FindInstanceIDs<Object>(
        [](const Object& object) { return !IsDerivedFromClassID(object.GetClassID(), GameManager::kClassID); }));
    for (int slot = static_cast<int>(kManagerSlots.size()) - 1; slot >= 0; --slot)
        Object::DeleteObject(GetGameManager(slot));
    ForEachLiving<Object>([](Object& object) { Object::DeleteObject(&object); });
}
