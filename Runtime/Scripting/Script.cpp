#include "Runtime/Scripting/Script.h"

using Nuvak::GameObject;

GameObject& Script::GetGameObjectOf(Object* object) {
    auto* component = DynamicCast<Nuvak::Component>(object);
    auto* gameObject = component ? component->GetGameObject() : DynamicCast<GameObject>(object);
    if (!gameObject) throw NullReferenceException();
    return *gameObject;
}

Transform& Script::GetTransformOf(Object* object) {
    auto* transform = GetGameObjectOf(object).GetComponent<Transform>();
    if (!transform) throw NullReferenceException();
    return *transform;
}

Object* Script::Clone(Object* source, const WorldPose* pose) {
    if (!source) throw ArgumentException("The thing you want to instantiate is null.");
    return CloneObjectImpl(*source, pose);
}
