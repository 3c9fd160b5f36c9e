// The root of every engine object. An object has a class, which the class table describes, and an instance ID, which
// names it for as long as it lives: objects made at run time count down from -12, objects of files up from 2, in steps
// of 2. One map leads from IDs to objects. Only the main thread changes it, so the main thread reads it without a lock.
#pragma once

#include "Runtime/BaseClasses/ClassRegistry.h"
#include "Runtime/BaseClasses/ObjectTable.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

class BinaryReadTransfer;
class BinaryWriteTransfer;
class Object;
struct ReportedObject;
class PPtrVisitTransfer;
class TypeTreeBuildTransfer;
struct TypeTree;

/// Why an object awakes. Bit 0 says that it was just read from a file.
enum AwakeMode {
    kAwakeCreated = 0,        ///< made or reset in place, or added to an inactive game object
    kAwakeLoaded = 1,         ///< read from a file on the main thread
    kAwakeLoadedOnThread = 3, ///< read from a file on the loading thread
    kAwakeInstantiated = 4,   ///< copied, or made by adding a component
    kAwakeActivated = 8,      ///< its game object was activated, or it was added to an active one
};

/// What the level loader and the editor may do with an object.
enum HideFlags { kHideNothing = 0, kDontSave = 4, kHideAndDontSave = 13, kHideAll = 15 };

/// What all references of scripts to one object share, so that each of them knows whether it is still there.
struct ObjectHandle {
    Object* object; ///< null once it is destroyed
    int count;      ///< of the references, and one for the object's memory
};

/// An object in a list that is walked without touching every object.
struct ObjectEntry {
    Object* object;
    int instanceID;
    int classID;

    explicit ObjectEntry(Object& object);
};

class Object {
public:
    static constexpr int kClassID = 0;

    Object() = default;
    virtual ~Object() {
        if (!m_Handle) return;
        m_Handle->object = nullptr;
        ReleaseHandle(*m_Handle);
    }
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    // Objects come and go by the thousand with every level, so they have memory of their own.
    static void* operator new(size_t size);
    static void operator delete(void* memory, size_t size);

    int GetClassID() const { return m_ClassID ? m_ClassID : GetDeclaredClassID(); }
    std::string_view GetClassName() const { return ClassIDToName(GetClassID()); }

    /// The object is complete and in use from here on. The base classes' Awake comes first.
    virtual void Awake(AwakeMode) {}
    /// Runs right after reading on the loading thread, for work that needs no other object.
    virtual void AwakeOnLoadingThread() {}
    /// Repairs what a file may have wrong, before Awake.
    virtual void CheckConsistency() {}
    virtual void ResetToDefaults() {}
    virtual void Reset() {}

    virtual std::string_view GetName() const { return ""; }
    virtual void SetName(std::string_view) {}

    /// Leaves behind in a copy what belongs to the original only.
    virtual void ResetTransientState() { m_HideFlags = kHideNothing; }
    /// Completes a copy that has the stored fields of `original` by what those have released since: the device has the
    /// pixels of a texture, a decoder the bytes of a sound.
    virtual void CopyReleasedData(const Object&) {}

    /// Whether the search for unused assets passes over this object's pointers.
    virtual bool SkipReferencesWhenCollecting() const { return false; }

    int GetHideFlags() const { return m_HideFlags; }
    virtual void SetHideFlags(int flags) { m_HideFlags = static_cast<uint8_t>(flags & kHideAll); }

    int GetInstanceID() const { return m_InstanceID; }

    /// For a new reference, which ends with ReleaseHandle. Main thread.
    ObjectHandle& RetainHandle() {
        ObjectHandle& handle = GetHandle();
        ++handle.count;
        return handle;
    }
    static void ReleaseHandle(ObjectHandle& handle) {
        if (--handle.count == 0) FreeHandle(handle);
    }
    /// Such an object stays in memory, also when no other object points to it.
    bool IsHeldByScripts() const { return m_Handle && m_Handle->count > 1; }

    /// A persistent object belongs to a serialised file, which can produce it again.
    bool IsPersistent() const { return m_IsPersistent; }
    void SetPersistent(bool persistent) { m_IsPersistent = persistent; }

    /// Marks of the search for unused assets; 0 outside of it.
    uint8_t GetCollectionMark() const { return m_CollectionMark; }
    void SetCollectionMark(uint8_t mark) { m_CollectionMark = mark; }

    // The class's Transfer function for each kind; IMPLEMENT_CLASS writes them.
    virtual void VirtualTransfer(TypeTreeBuildTransfer&) {}
    virtual void VirtualTransfer(BinaryWriteTransfer&) {}
    virtual void VirtualTransfer(BinaryReadTransfer&) {}
    virtual void VirtualTransfer(PPtrVisitTransfer&) {}
    template <class TransferFunction> void Transfer(TransferFunction&) {}

    /// Makes an object of a class and enters it in the map, under a new ID unless one is given. Null when the class is
    /// abstract or not registered. The caller completes and awakes it.
    static Object* CreateObjectOfClass(int classID, int instanceID = 0);
    /// Makes an object that isn't in the map yet, on any thread. The main thread enters it with InsertIntoIDMap.
    static Object* ProduceObject(int classID, int instanceID);
    static void InsertIntoIDMap(std::span<const ObjectEntry> objects);

    /// Takes the object out of the map and frees it. While KeepDeletedObjects says so, its memory stays for now.
    static void DeleteObject(Object* object);
    /// The same, but its file produces it again when somebody asks for it.
    static void UnloadObject(Object* object);

    /// The object of an ID, if it is in memory. Main thread.
    static Object* LookUpInstanceID(int instanceID) { return ObjectTable::Find(instanceID); }
    /// The same on any thread. Says nothing about how long the object lives.
    static Object* LookUpInstanceIDLocked(int instanceID);

    /// From here on new objects have IDs of -10002 and below.
    static void LowerInstanceIDCounter();

    /// The objects in memory whose class is the given one or derives from it, in ascending order of their IDs.
    static std::vector<Object*> FindAllDerivedObjects(int classID);

private:
    virtual int GetDeclaredClassID() const { return kClassID; }
    ObjectHandle& GetHandle();
    static void FreeHandle(ObjectHandle& handle);

    ObjectHandle* m_Handle = nullptr; // made when it is first needed
    int m_InstanceID = 0;
    uint8_t m_ClassID = 0; // noted by ProduceObject, since every cast asks for it
    static_assert(kClassIDBound <= 256);
    uint8_t m_HideFlags = kHideNothing;
    uint8_t m_CollectionMark = 0;
    bool m_IsPersistent = false;
};

inline ObjectEntry::ObjectEntry(Object& object)
    : object(&object), instanceID(object.GetInstanceID()), classID(object.GetClassID()) {}

/// Loads an object that isn't in memory. Null when no file holds it.
Object* LoadObjectByInstanceID(int instanceID);
/// The object of an ID, loaded from its file when it isn't in memory. Null when there is none.
inline Object* FindOrLoadObject(int instanceID) {
    Object* object = Object::LookUpInstanceID(instanceID);
    return object ? object : LoadObjectByInstanceID(instanceID);
}
/// The same for code that may run on the loading thread, where a loaded object isn't awake yet.
Object* FindOrLoadObjectFromAnyThread(int instanceID);
/// Whether FindOrLoadObject would answer with an object.
bool IsObjectAvailable(int instanceID);

/// "Car/Wheel:WheelCollider" or "Grass:Texture2D", for the log. Also for the thread that loads the object.
ReportedObject DescribeForReport(const Object* object);

/// Describes the object's stored fields, below a root named "Base" of the class's type.
void GenerateTypeTree(Object& object, TypeTree& tree);

template <class T> T* DynamicCast(Object* object) {
    return object && IsDerivedFromClassID(object->GetClassID(), T::kClassID) ? static_cast<T*>(object) : nullptr;
}

template <class T> std::vector<T*> FindAllObjects() {
    std::vector<T*> result;
    for (Object* object : Object::FindAllDerivedObjects(T::kClassID)) result.push_back(static_cast<T*>(object));
    return result;
}

/// The instance IDs of the objects in memory that are wanted, in ascending order.
template <class T> std::vector<int> FindInstanceIDs(const auto& isWanted) {
    std::vector<int> instanceIDs;
    for (const T* object : FindAllObjects<T>())
        if (isWanted(*object)) instanceIDs.push_back(object->GetInstanceID());
    return instanceIDs;
}

/// Visits those of the objects that are of the class and still there when their turn comes: for visits that may destroy
/// others, as any does that runs scripts.
template <class T> void ForEachLiving(const std::vector<int>& instanceIDs, const auto& visit) {
    for (const int instanceID : instanceIDs)
        if (T* object = DynamicCast<T>(Object::LookUpInstanceID(instanceID))) visit(*object);
}
/// The same for all of the class that are in memory now, by ascending instance IDs.
template <class T> void ForEachLiving(const auto& visit) {
    ForEachLiving<T>(FindInstanceIDs<T>([](const T&) { return true; }), visit);
}

/// Makes an object of a known class, complete with its defaults but not awake.
template <class T> T* CreateObject() {
    auto* object = static_cast<T*>(Object::CreateObjectOfClass(T::kClassID));
    object->ResetToDefaults();
    object->Reset();
    return object;
}

/// While one lives, deleted objects leave the map at once but keep their memory: code further up the stack may still
/// be inside of one. The last to end frees them.
class KeepDeletedObjects {
public:
    KeepDeletedObjects() { ++s_Depth; }
    ~KeepDeletedObjects() {
        if (--s_Depth == 0 && s_HasDeletedObjects) FreeDeletedObjects();
    }
    KeepDeletedObjects(const KeepDeletedObjects&) = delete;
    KeepDeletedObjects& operator=(const KeepDeletedObjects&) = delete;

private:
    friend class Object;
    static void FreeDeletedObjects();

    static inline int s_Depth = 0;
    static inline bool s_HasDeletedObjects = false;
};

/// Set while callbacks run that must not lose objects, such as those of a physics step.
void SetDisallowImmediateDestroy(bool disallow);
bool IsImmediateDestroyDisallowed();

/// Declares what the class table and the transfers need: `DECLARE_CLASS(Rigidbody, Component)`.
#define DECLARE_CLASS(ClassName, BaseName)                                                                             \
public:                                                                                                                \
    using Super = BaseName;                                                                                            \
    static constexpr int kClassID = GetClassTableEntry(#ClassName).id;                                                 \
    void VirtualTransfer(TypeTreeBuildTransfer& transfer) override;                                                    \
    void VirtualTransfer(BinaryWriteTransfer& transfer) override;                                                      \
    void VirtualTransfer(BinaryReadTransfer& transfer) override;                                                       \
    void VirtualTransfer(PPtrVisitTransfer& transfer) override;                                                        \
    template <class TransferFunction> void Transfer(TransferFunction& transfer);                                       \
                                                                                                                       \
private:                                                                                                               \
    int GetDeclaredClassID() const override { return kClassID; }

} // namespace Nuvak
