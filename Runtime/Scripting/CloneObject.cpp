#include "Runtime/Scripting/CloneObject.h"

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Loading/AwakeObjects.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/ObjectCopy.h"
#include "Runtime/Scripting/ScriptComponents.h"

#include <algorithm>

namespace Nuvak {

static GameObject* FindGameObject(Object& object) {
    if (auto* component = DynamicCast<Component>(&object)) return component->GetGameObject();
    return DynamicCast<GameObject>(&object);
}

Object* CloneObjectImpl(Object& source, const WorldPose* pose) { return ObjectCopy(source, pose).Awake(); }

ObjectCopy::ObjectCopy(Object& source, const WorldPose* pose) {
    const std::vector<Object*> originals = CollectStrongReferences(source);
    std::vector<Object*> copies;
    std::pmr::vector<std::pair<int, int>> newIDs(&GetFrameArena());
    copies.reserve(originals.size());
    newIDs.reserve(originals.size());
    for (Object* original : originals) {
        copies.push_back(Object::CreateObjectOfClass(original->GetClassID()));
        newIDs.emplace_back(original->GetInstanceID(), copies.back()->GetInstanceID());
    }
    std::ranges::sort(newIDs);

    m_Copies.reserve(copies.size());
    for (size_t i = 0; i < originals.size(); ++i) {
        ReadObjectFromBuffer(*copies[i], WriteObjectToBuffer(*originals[i]));
        copies[i]->CopyReleasedData(*originals[i]);
        RemapObjectPointers(*copies[i], newIDs);
        m_Copies.emplace_back(*copies[i]);
    }

    if (pose)
        if (GameObject* gameObject = FindGameObject(*copies.front()))
            if (Transform* transform = gameObject->GetComponent<Transform>())
                transform->SetPositionAndRotationQuiet(pose->position, pose->rotation);
}

Object* ObjectCopy::Awake() {
    AwakeObjects(m_Copies, kAwakeInstantiated);
    return Object::LookUpInstanceID(m_Copies.front().instanceID);
}

// Destroying

/// Those that stop when the object is to be destroyed.
static std::vector<int> ListBehaviours(Object& object) {
    std::vector<int> behaviours;
    if (auto* gameObject = DynamicCast<GameObject>(&object))
        for (const Component* component : GetComponentsByScriptType(*gameObject, {Behaviour::kClassID}, true))
            behaviours.push_back(component->GetInstanceID());
    else if (DynamicCast<Behaviour>(&object))
        behaviours.push_back(object.GetInstanceID());
    return behaviours;
}

static void SetSuspended(const std::vector<int>& behaviours, bool suspended) {
    const KeepDeletedObjects keep;
    ForEachLiving<Behaviour>(behaviours, [&](Behaviour& behaviour) { behaviour.SetSuspended(suspended); });
}

static void ScheduleDestroy(int instanceID, float delay, std::vector<int> suspendedBehaviours) {
    const auto destroy = [instanceID, suspended = std::move(suspendedBehaviours)] {
        DestroyObjectImmediate(Object::LookUpInstanceID(instanceID));
        SetSuspended(suspended, false); // what had to stay, or has left the hierarchy in time, goes on
    };
    // Without an owner, since those that have left go on even when it is destroyed before.
    GetDelayedCallManager().ScheduleCall(nullptr, delay, kAfterFixedUpdate | kAfterUpdates | kFrameEnd, destroy);
}

void ScheduleDestroy(Object& object, float delay) { ScheduleDestroy(object.GetInstanceID(), delay, {}); }

void ScriptDestroyObject(Object& object, float delay) {
    const int instanceID = object.GetInstanceID(); // what its scripts do may destroy it
    std::vector<int> behaviours;
    if (!(delay > 0)) behaviours = ListBehaviours(object);
    SetSuspended(behaviours, true);
    ScheduleDestroy(instanceID, delay, std::move(behaviours));
}

} // namespace Nuvak
