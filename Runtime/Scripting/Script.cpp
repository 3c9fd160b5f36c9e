#include "Runtime/Scripting/Script.h"

#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/SuggestName.h"

namespace Nuvak {

GameObject& Script::GetGameObjectOf(Object* object) {
    auto* component = DynamicCast<Component>(object);
    auto* gameObject = component ? component->GetGameObject().Get() : DynamicCast<GameObject>(object);
    if (!gameObject) throw NullReferenceException();
    return *gameObject;
}

Transform& Script::GetTransformOf(Object* object) {
    Transform* transform = GetGameObjectOf(object).GetComponent<Transform>();
    if (!transform) throw NullReferenceException();
    return *transform;
}

Object* Script::Clone(Object* source, const WorldPose* pose) {
    if (!source) throw ArgumentException("The thing you want to instantiate is null.");
    return CloneObjectImpl(*source, pose);
}

Ref<GameObject> Script::CreateGameObject(std::string_view name) { return CreateGameObjectWithComponents(name); }

Ref<GameObject> Script::Find(std::string_view path) {
    const Transform* transform = FindTransformByAbsolutePath(path);
    return transform ? transform->GetGameObject() : nullptr;
}

int Script::ValidateTag(std::string_view name) {
    const int tag = TagManager::FindTagByName(name);
    if (tag == -1) {
        const std::string text(name);
        throw ScriptException("Tag: " + text + " is not defined!\nHere Project.yaml adds one by 'TagManager: {tags: [" +
                              text + "]}'." + SuggestName(text, TagManager::ListTagNames()));
    }
    return tag;
}

void Script::SendMessageTo(GameObject& gameObject, std::string_view method) {
    if (SendMessageToGameObject(gameObject, method)) return;
    if (const std::string reason = ExplainUnknownMethod(method); !reason.empty()) ReportMessage(reason);
}

Ref<GameObject> Script::FindGameObjectWithTag(std::string_view tag) {
    return Nuvak::FindGameObjectWithTag(ValidateTag(tag));
}

ScriptArray<Ref<GameObject>> Script::FindGameObjectsWithTag(std::string_view tag) {
    return ToRefs<GameObject>(Nuvak::FindGameObjectsWithTag(ValidateTag(tag)));
}

} // namespace Nuvak
