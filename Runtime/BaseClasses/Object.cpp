#include "Runtime/BaseClasses/Object.h"

#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/Serialize/TypeTree.h"
#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/MemoryPool.h"
#include "Runtime/Utilities/Sanitizers.h"
#include "Runtime/Utilities/Thread.h"

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>

namespace Nuvak {

ObjectTable::Page* ObjectTable::s_Pages[];

namespace {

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

/// Free memory of destroyed objects, by size. It is kept for the objects of the next level.
struct ObjectMemory {
    static constexpr size_t kLargestSize = 1024;
    static constexpr size_t kPoolCount = kLargestSize / 16 + 1;

    std::mutex mutex;
    std::array<std::unique_ptr<MemoryPool>, kPoolCount> pools;

    static size_t GetPoolIndex(size_t size) { return (size + 15) / 16; }
    MemoryPool& GetPool(size_t size) {
        std::unique_ptr<MemoryPool>& pool = pools[GetPoolIndex(size)];
        if (!pool) pool = std::make_unique<MemoryPool>(size);
        return *pool;
    }
};

ObjectMemory& GetObjectMemory() {
    static auto* memory = new ObjectMemory; // outlives every object with static storage
    return *memory;
}

/// Blocks that a thread has taken from a pool in advance, so that it needn't lock for each object.
struct Supply {
    std::array<void*, 16> blocks;
    size_t count;
};
thread_local std::array<Supply, ObjectMemory::kPoolCount> supplies;

// The sanitisers find an object that is used after its end only when its memory isn't used again at once.
#if NUVAK_SANITIZED
constexpr bool kPoolsObjects = false;
#else
constexpr bool kPoolsObjects = true;
#endif

ObjectSource* objectSource = nullptr;

} // namespace

void* Object::operator new(size_t size) {
    if (!kPoolsObjects || size > ObjectMemory::kLargestSize) return ::operator new(size);
    Supply& supply = supplies[ObjectMemory::GetPoolIndex(size)];
    if (supply.count == 0) [[unlikely]] {
        ObjectMemory& memory = GetObjectMemory();
        std::scoped_lock lock(memory.mutex);
        MemoryPool& pool = memory.GetPool(size);
        std::generate(supply.blocks.rbegin(), supply.blocks.rend(), [&] { return pool.Allocate(); });
        supply.count = supply.blocks.size();
    }
    return supply.blocks[--supply.count];
}

void Object::operator delete(void* object, size_t size) {
    if (!kPoolsObjects || size > ObjectMemory::kLargestSize) return ::operator delete(object, size);
    ObjectMemory& memory = GetObjectMemory();
    std::scoped_lock lock(memory.mutex);
    memory.GetPool(size).Deallocate(object);
}

ObjectSource* GetObjectSource() { return objectSource; }
void SetObjectSource(ObjectSource* source) { objectSource = source; }

Object* Object::ProduceObject(int classID, int instanceID) {
    const RegisteredClass* record = FindRegisteredClass(classID);
    if (!record || !record->create) return nullptr;
    Object* object = record->create();
    object->m_InstanceID = instanceID;
    object->m_ClassID = static_cast<uint8_t>(classID);
    return object;
}

Object* Object::CreateObjectOfClass(int classID, int instanceID) {
    Object* object = ProduceObject(classID, instanceID);
    if (!object) return nullptr;
    if (instanceID == 0)
        object->m_InstanceID = std::exchange(GetObjectMap().nextRuntimeID, GetObjectMap().nextRuntimeID - 2);
    const ObjectEntry entry(*object);
    InsertIntoIDMap({&entry, 1});
    return object;
}

void Object::InsertIntoIDMap(std::span<const ObjectEntry> objects) {
    AssertMainThread();
    ObjectMap& map = GetObjectMap();
    std::scoped_lock lock(map.mutex);
    for (const ObjectEntry& entry : objects) map.objects.Insert(entry.instanceID, entry.object);
}

ObjectHandle& Object::GetHandle() {
    if (!m_Handle) m_Handle = new (GetHandlePool().Allocate()) ObjectHandle{this, 1};
    return *m_Handle;
}

void Object::FreeHandle(ObjectHandle& handle) { GetHandlePool().Deallocate(&handle); }

void Object::DeleteObject(Object* object) {
    AssertMainThread();
    if (!object || (object->m_Handle && !object->m_Handle->object)) return; // the latter was deleted and is still kept
    if (object->m_IsPersistent && objectSource) objectSource->ForgetPersistentObject(object->m_InstanceID);
    UnloadObject(object);
}

void Object::UnloadObject(Object* object) {
    ObjectMap& map = GetObjectMap();
    {
        std::scoped_lock lock(map.mutex);
        if (ObjectTable::Find(object->m_InstanceID) == object) map.objects.Erase(object->m_InstanceID);
    }
    if (KeepDeletedObjects::s_Depth == 0) {
        delete object;
        return;
    }
    object->GetHandle().object = nullptr; // also for references that are made from now on
    map.deletedObjects.push_back(object);
    KeepDeletedObjects::s_HasDeletedObjects = true;
}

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

Object* LoadObjectByInstanceID(int instanceID) {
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

} // namespace Nuvak
