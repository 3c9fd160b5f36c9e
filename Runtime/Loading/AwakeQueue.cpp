#include "Runtime/Loading/AwakeQueue.h"

#include "Runtime/BaseClasses/GameObject.h"

static size_t GetAwakeGroup(int classID) {
    switch (classID) {
    case GetClassTableEntry("Rigidbody").id: return 1;
    case Nuvak::GameObject::kClassID: return 2;
    case GetClassTableEntry("TerrainData").id: return 3;
    case GetClassTableEntry("MonoBehaviour").id: return 4;
    default: return IsDerivedFromClassID(classID, Nuvak::Component::kClassID) ? 2 : 0;
    }
}

void AwakeQueue::Add(const Object& object) {
    m_Groups[GetAwakeGroup(object.GetClassID())].push_back(object.GetInstanceID());
}

void AwakeQueue::AwakeAll(AwakeMode mode) {
    for (const std::vector<int>& group : m_Groups)
        for (const int instanceID : group)
            if (Object* object = Object::LookUpInstanceID(instanceID)) object->Awake(mode);
}
