#include "Runtime/BaseClasses/Object.h"

#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/Serialize/TypeTree.h"
#include "Runtime/Utilities/FlatMap.h"
#include "Runtime/Utilities/MemoryPool.h"
#include "Runtime/Utilities/Thread.h"

#include <algorithm>
#include <array>
#include <climits>
#include <mutex>

namespace {

/// Leads from IDs to objects. IDs are handed out in long runs, so objects stand in pages by their IDs, and only the
/// pages are looked up: neighbours in a file are neighbours here. IDs are even, so half of each counts.
class ObjectTable {
public:
    Object* Find(int instanceID) const {
        Page* const* page = m_Pages.Find(instanceID >> 1 >> kPageBits);
        return page ? (*page)->objects[GetPlace(instanceID)] : nullptr;
    }

    /// An ID that is taken keeps its object.
    void Insert(int instanceID, Object* object) {
        const int pageNumber = instanceID >> 1 >> kPageBits;
        if (!m_Pages.Find(pageNumber)) m_Pages.Insert(pageNumber, new Page);
        Page& page = **m_Pages.Find(pageNumber);
        Object*& entry = page.objects[GetPlace(instanceID)];
        if (entry) return;
        entry = object;
        ++page.count;
    }

    void Erase(int instanceID) {
        const int pageNumber = instanceID >> 1 >> kPageBits;
        Page* page = *m_Pages.Find(pageNumber);
        page->objects[GetPlace(instanceID)] = nullptr;
        if (--page->count > 0) return;
        m_Pages.Erase(pageNumber);
        delete page;
    }

    template <class Visit> void ForEach(Visit visit) const {
        m_Pages.ForEach([&](int, Page* page) {
            for (Object* object : page->objects)
                if (object) visit(*object);
        });
    }

private:
    static constexpr int kPageBits = 10;
    struct Page {
        std::array<Object*, 1 << kPageBits> objects = {};
        int count = 0;
    };
    static size_t GetPlace(int instanceID) { return static_cast<size_t>(instanceID >> 1 & ((1 << kPageBits) - 1)); }

    FlatMap<int, Page*, INT_MIN> m_Pages;
};

struct ObjectMap {
    ObjectTable objects;
    std::mutex mutex; // held by the main thread while it changes the map, by others while they read it
    int nextRuntimeID = -12;
    std::vector<Object*> deletedObjects;
    bool isImmediateDestroyDisallowed = false;
};

ObjectMap& GetObjectMap() {
    static auto* map = new ObjectMap; // outlives every object with static storage
    return *map;
}

MemoryPool& GetHandlePool() {
    static auto* pool = new MemoryPool(sizeof(ObjectHandle)); // static references may end after everything else
    return *pool;
}

ObjectSource* objectSource = nullptr;

} // namespace

ObjectSource* GetObjectSource() { return objectSource; }
void SetObjectSource(ObjectSource* source) { objectSource = source; }

Object* Object::ProduceObject(int classID, int instanceID) {
    const RegisteredClass* record = FindRegisteredClass(classID);
    if (!record || !record->create) return nullptr;
    Object* object = record->create();
    object->m_InstanceID = instanceID;
    return object;
}

Object* Object::CreateObjectOfClass(int classID, int instanceID) {
    Object* object = ProduceObject(classID, instanceID);
    if (!object) return nullptr;
    if (instanceID == 0)
        object->m_InstanceID = std::exchange(GetObjectMap().nextRuntimeID, GetObjectMap().nextRuntimeID - 2);
    InsertIntoIDMap({&object, 1});
    return object;
}

void Object::InsertIntoIDMap(std::span<Object* const> objects) {
    ObjectMap& map = GetObjectMap();
    std::scoped_lock lock(map.mutex);
    for (Object* object : objects) map.objects.Insert(object->m_InstanceID, object);
}

ObjectHandle& Object::GetHandle() {
    if (!m_Handle) m_Handle = new (GetHandlePool().Allocate()) ObjectHandle{this, 1};
    return *m_Handle;
}

void Object::FreeHandle(ObjectHandle& handle) { GetHandlePool().Deallocate(&handle); }

void Object::DeleteObject(Object* object) {
    if (!object) return;
    if (object->m_IsPersistent && objectSource) objectSource->ForgetPersistentObject(object->m_InstanceID);

    ObjectMap& map = GetObjectMap();
    {
        std::scoped_lock lock(map.mutex);
        if (map.objects.Find(object->m_InstanceID) == object) map.objects.Erase(object->m_InstanceID);
    }
    if (KeepDeletedObjects::s_Depth == 0) {
        delete object;
        return;
    }
    object->GetHandle().object = nullptr; // also for references that are made from now on
    map.deletedObjects.push_back(object);
    KeepDeletedObjects::s_HasDeletedObjects = true;
}

Object* Object::LookUpInstanceID(int instanceID) { return GetObjectMap().objects.Find(instanceID); }

Object* Object::LookUpInstanceIDLocked(int instanceID) {
    std::scoped_lock lock(GetObjectMap().mutex);
    return LookUpInstanceID(instanceID);
}

void Object::LowerInstanceIDCounter() {
    int& next = GetObjectMap().nextRuntimeID;
    next = std::min(next, -10002);
}

std::vector<Object*> Object::FindAllDerivedObjects(int classID) {
    std::vector<Object*> result;
    GetObjectMap().objects.ForEach([&](Object& object) {
        if (IsDerivedFromClassID(object.GetClassID(), classID)) result.push_back(&object);
    });
    std::ranges::sort(result, {}, &Object::GetInstanceID);
    return result;
}

Object* FindOrLoadObject(int instanceID) {
    if (instanceID == 0) return nullptr;
    if (Object* object = Object::LookUpInstanceID(instanceID)) return object;
    return instanceID > 0 && objectSource ? objectSource->ReadObject(instanceID) : nullptr;
}

Object* FindOrLoadObjectFromAnyThread(int instanceID) {
    if (CurrentThreadIsMainThread()) return FindOrLoadObject(instanceID);
    if (Object* object = Object::LookUpInstanceIDLocked(instanceID)) return object;
    return instanceID > 0 && objectSource ? objectSource->ReadObjectForLoadingThread(instanceID) : nullptr;
}

bool IsObjectAvailable(int instanceID) {
    if (instanceID == 0) return false;
    return Object::LookUpInstanceID(instanceID) || (objectSource && objectSource->CanLoadObject(instanceID));
}

void GenerateTypeTree(Object& object, TypeTree& tree) {
    tree = {};
    TypeTreeBuildTransfer transfer(tree, &object, FindRegisteredClass(object.GetClassID())->instanceSize);
    transfer.OpenNode("Base", object.GetClassName(), &object);
    object.VirtualTransfer(transfer);
    transfer.CloseNode();
}

void KeepDeletedObjects::FreeDeletedObjects() {
    s_HasDeletedObjects = false;
    // Destructors may delete more objects, which are freed at once now.
    for (Object* object : std::exchange(GetObjectMap().deletedObjects, {})) delete object;
}

void SetDisallowImmediateDestroy(bool disallow) { GetObjectMap().isImmediateDestroyDisallowed = disallow; }
bool IsImmediateDestroyDisallowed() { return GetObjectMap().isImmediateDestroyDisallowed; }
