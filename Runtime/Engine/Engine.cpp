#include "Runtime/Engine/Engine.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Camera/LensFlare.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Engine/Classes.h"
#include "Runtime/Loading/GarbageCollectSharedAssets.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Thread.h"

#include <malloc.h>

namespace Nuvak {

/// The driver takes and frees megabytes in every frame. Handing them back to the system each time costs hundreds of
/// page faults.
static void KeepFreedMemory() {
    constexpr int kMegabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 32 * kMegabyte);
    mallopt(M_TRIM_THRESHOLD, 64 * kMegabyte);
}

static bool HitsCollider(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layers) {
    return GetPhysicsManager().RaycastTest(origin, direction, distance, layers);
}

/// Other threads can't know how long an object lives.
static ReportedObject FindReportedObject(int instanceID) {
    ReportedObject object =
        CurrentThreadIsMainThread() ? DescribeForReport(Object::LookUpInstanceID(instanceID)) : ReportedObject();
    object.instanceID = instanceID;
    return object;
}

void InitializeEngine() {
    static bool isInitialized = false;
    if (isInitialized) return;
    isInitialized = true;

    KeepFreedMemory();
    RecordMainThread();
    SetReportedObjectFinder(FindReportedObject);
    RegisterIncludedClasses();
    InitializeClasses();
    FinishMessageRegistration();
    TagManager::SetupBuiltinTagsAndLayers();
    FlareLayer::SetOcclusionTest(HitsCollider);
}

void CleanupAllObjects() {
    for (const int survivors : {kDontSave, kHideNothing})
        DestroyGameObjects([&] {
            return FindInstanceIDs<GameObject>([&](const GameObject& gameObject) {
                return !gameObject.IsPersistent() && !(gameObject.GetHideFlags() & survivors);
            });
        });

    SetObjectSource(nullptr); // from here on nothing may come back
    UnloadObjects(FindInstanceIDs<Object>(
        [](const Object& object) { return !IsDerivedFromClassID(object.GetClassID(), GameManager::kClassID); }));
    for (int slot = static_cast<int>(kManagerSlots.size()) - 1; slot >= 0; --slot)
        Object::DeleteObject(GetGameManager(slot));
    ForEachLiving<Object>([](Object& object) { Object::DeleteObject(&object); });
}

} // namespace Nuvak
