#include "Runtime/Loading/GarbageCollectSharedAssets.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Serialize/PPtrVisitTransfer.h"
#include "Runtime/Utilities/ConsoleTrace.h"

namespace Nuvak {

namespace {

constexpr uint8_t kReached = 1;

/// Marks what is in memory, and loads nothing. It has a stack of its own, since chains of pointers can be long.
class GarbageCollector final : public GenerateIDFunctor {
public:
    void MarkFrom(Object& root) {
        Mark(root);
        PPtrVisitTransfer visit(*this, false);
        while (!m_Unvisited.empty()) {
            Object* object = m_Unvisited.back();
            m_Unvisited.pop_back();
            object->VirtualTransfer(visit);
        }
    }

    int GenerateInstanceID(int instanceID, uint32_t) override {
        if (Object* object = Object::LookUpInstanceID(instanceID)) Mark(*object);
        return instanceID;
    }

private:
    void Mark(Object& object) {
        if (object.GetCollectionMark() == kReached) return;
        object.SetCollectionMark(kReached);
        if (!object.SkipReferencesWhenCollecting()) m_Unvisited.push_back(&object);
    }

    std::vector<Object*> m_Unvisited;
};

bool IsRoot(Object& object) {
    return (object.GetHideFlags() & kDontSave) || DynamicCast<GameManager>(&object) ||
           (DynamicCast<GameObject>(&object) && !object.IsPersistent());
}

/// A reference that is given its ID again lets go of its object until it is used the next time.
void LetGoOfReferences(Object& script) {
    struct SameID final : GenerateIDFunctor {
        int GenerateInstanceID(int instanceID, uint32_t) override { return instanceID; }
    } sameID;
    PPtrVisitTransfer visit(sameID, true);
    script.VirtualTransfer(visit);
}

} // namespace

void GarbageCollectSharedAssets() {
    const std::vector<Object*> objects = FindAllObjects<Object>();
    GarbageCollector collector;
    for (Object* object : objects)
        if (IsRoot(*object)) collector.MarkFrom(*object);

    // Scripts also hold objects outside of their stored fields: in statics, coroutines and containers. The fields of
    // scripts that nothing reaches don't count, or a prefab that refers to its own parts would keep itself.
    for (Object* object : objects)
        if (object->GetCollectionMark() != kReached && object->GetClassID() == GetClassTableEntry("MonoBehaviour").id)
            LetGoOfReferences(*object);
    for (Object* object : objects)
        if (object->IsHeldByScripts()) collector.MarkFrom(*object);

    std::vector<int> unused;
    for (Object* object : objects) {
        if (object->GetCollectionMark() != kReached) unused.push_back(object->GetInstanceID());
        object->SetCollectionMark(0);
    }
    UnloadObjects(unused);
    ConsoleTrace("\nUnloading %zu unused Assets to reduce memory usage. Loaded Objects now: %zu.\n", unused.size(),
                 objects.size() - unused.size());
    GetPersistentManager()->UnloadUnusedFiles();
}

void UnloadObjects(const std::vector<int>& instanceIDs) {
    const auto unload = [](Object& object) { Object::UnloadObject(&object); };
    ForEachLiving<Component>(instanceIDs, unload);
    ForEachLiving<GameObject>(instanceIDs, unload);
    ForEachLiving<Object>(instanceIDs, unload);
}

} // namespace Nuvak
