#include "Runtime/Engine/LevelLoading.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Engine/GlobalManagers.h"
#include "Runtime/Input/OnScreenKeyboard.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Settings/TimeManager.h"

#include <algorithm>
#include <vector>

using Nuvak::GameObject;

namespace {

/// Calls `visit` for those objects of the class that are still there when their turn comes: a visit may run scripts,
/// which destroy whatever they like.
template <class T> void ForEachLiving(const std::vector<int>& instanceIDs, const auto& visit) {
    for (const int instanceID : instanceIDs)
        if (T* object = DynamicCast<T>(Object::LookUpInstanceID(instanceID))) visit(*object);
}

template <class T> std::vector<int> FindInstanceIDs(const auto& isWanted) {
    std::vector<int> instanceIDs;
    for (const T* object : FindAllObjects<T>())
        if (isWanted(*object)) instanceIDs.push_back(object->GetInstanceID());
    return instanceIDs;
}

/// The objects that the game keeps and all that belongs to them, by ascending instance IDs.
std::vector<int> CollectKeptObjects(const std::set<int>& keptInstanceIDs) {
    std::set<int> kept;
    for (const int instanceID : keptInstanceIDs)
        if (Object* object = Object::LookUpInstanceID(instanceID))
            for (const Object* reached : CollectStrongReferences(*object)) kept.insert(reached->GetInstanceID());
    return {kept.begin(), kept.end()};
}

void DestroyLevelObjects(const std::vector<int>& kept) {
    const auto isKept = [&](const Object& object) { return std::ranges::binary_search(kept, object.GetInstanceID()); };
    // The end of a father would be that of his children.
    ForEachLiving<Transform>(kept, [&](Transform& transform) {
        if (const Transform* father = transform.GetFather(); father && !isKept(*father)) transform.SetParent(nullptr);
    });

    ForEachLiving<GameObject>(FindInstanceIDs<GameObject>([&](const GameObject& gameObject) {
                                  return !gameObject.IsPersistent() &&
                                         !(gameObject.GetHideFlags() & kSurviveLevelLoads) && !isKept(gameObject);
                              }),
                              [](GameObject& gameObject) { DestroyObjectImmediate(&gameObject); });
    for (LevelGameManager* manager : FindAllObjects<LevelGameManager>()) DestroyObjectImmediate(manager);
}

void AwakeLoadedLevel(const std::string& levelPath, std::span<const int> managerIDs) {
    for (const int managerID : managerIDs) FindOrLoadObject(managerID); // before all other objects, which rely on them
    FillLevelManagerSlots();
    GetPersistentManager()->IntegrateAllPendingObjects();
    GetPersistentManager()->CloseFile(levelPath);
}

} // namespace

void FinishFirstLevelLoad(const std::string& levelPath, std::span<const int> managerIDs) {
    AwakeLoadedLevel(levelPath, managerIDs);
}

void LoadLevelObjects(int levelIndex, const std::string& levelPath, std::span<const int> managerIDs) {
    GetOnScreenKeyboard().Close();

    const std::vector<int> kept = CollectKeptObjects({});
    std::vector<int> deactivated;
    ForEachLiving<GameObject>(kept, [&](GameObject& gameObject) {
        if (!gameObject.IsActive()) return;
        deactivated.push_back(gameObject.GetInstanceID());
        gameObject.Deactivate(kDeactivateForLevelLoad);
    });
    DestroyLevelObjects(kept);

    AwakeLoadedLevel(levelPath, managerIDs);
    // unload

    ForEachLiving<GameObject>(deactivated, [](GameObject& gameObject) {
        if (!gameObject.IsActive()) gameObject.Activate();
    });
    BroadcastToActiveGameObjects("OnLevelWasLoaded", levelIndex);
    GetTimeManager().SetLevelLoadTime();
}

void FinishAdditiveLevelLoad(const std::string& levelPath) {
    GetPersistentManager()->IntegrateAllPendingObjects();
    GetPersistentManager()->CloseFile(levelPath);
}
