#include "Runtime/Scripting/ScriptComponents.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>

namespace Nuvak {

ComponentType FindComponentType(std::string_view name) {
    constexpr std::string_view prefix = "NuvakEngine.";
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
    if (const int classID = ClassNameToID(name); classID != -1) return {classID};
    const ScriptClass* scriptClass = FindScriptClassByName(name);
    return {scriptClass ? MonoBehaviour::kClassID : -1, scriptClass};
}

bool IsComponentOfType(const Component& component, const ComponentType& type) {
    if (!type.scriptClass) return type.classID >= 0 && IsDerivedFromClassID(component.GetClassID(), type.classID);
    if (component.GetClassID() != MonoBehaviour::kClassID) return false;
    const auto& behaviour = static_cast<const MonoBehaviour&>(component);
    return behaviour.GetScript() &&
           (&behaviour.GetScriptClass() == type.scriptClass || type.scriptClass->isInstance(*behaviour.GetScript()));
}

Component* GetComponentByScriptType(const GameObject& gameObject, const ComponentType& type) {
    if (!type.scriptClass) return type.classID >= 0 ? gameObject.FindComponentOfClass(type.classID) : nullptr;
    for (int i = 0; i < gameObject.GetComponentCount(); ++i)
        if (gameObject.GetComponentClassIDAtIndex(i) == MonoBehaviour::kClassID &&
            IsComponentOfType(*gameObject.GetComponentAtIndex(i), type))
            return gameObject.GetComponentAtIndex(i);
    return nullptr;
}

static void AppendComponents(const GameObject& gameObject, const ComponentType& type, bool withDescendants,
                             std::vector<Component*>& components) {
    for (int i = 0; i < gameObject.GetComponentCount(); ++i)
        if (IsComponentOfType(*gameObject.GetComponentAtIndex(i), type))
            components.push_back(gameObject.GetComponentAtIndex(i));
    const Transform* transform = withDescendants ? gameObject.GetComponent<Transform>() : nullptr;
    for (int i = 0; transform && i < transform->GetChildCount(); ++i)
        if (const GameObject* child = transform->GetChild(i)->GetGameObject())
            AppendComponents(*child, type, withDescendants, components);
}

std::vector<Component*> GetComponentsByScriptType(const GameObject& gameObject, const ComponentType& type,
                                                  bool withDescendants) {
    std::vector<Component*> components;
    AppendComponents(gameObject, type, withDescendants, components);
    return components;
}

static Component* AddScriptComponent(GameObject& gameObject, const ScriptClass& scriptClass, std::string& error) {
    if (!scriptClass.create) {
        error = "Can't add script behaviour " + std::string(scriptClass.name) + ". The script class can't be abstract!";
        return nullptr;
    }
    if (FindScriptClassByName(scriptClass.name) != &scriptClass) {
        error = "Can't add script behaviour " + std::string(scriptClass.name) +
                ". The script class isn't listed in Game/Scripts.cpp!";
        return nullptr;
    }

    static std::vector<const ScriptClass*> classesBeingAdded; // classes may require each other
    classesBeingAdded.push_back(&scriptClass);
    for (const auto& getType : scriptClass.requiredComponents) {
        const ComponentType required = getType();
        if (!required.scriptClass)
            AddRequiredComponent(gameObject, required.classID);
        else if (std::ranges::find(classesBeingAdded, required.scriptClass) == classesBeingAdded.end() &&
                 !GetComponentByScriptType(gameObject, required))
            AddComponentByScriptType(gameObject, required);
    }
    classesBeingAdded.pop_back();

    return ProduceAndAttachComponent(gameObject, MonoBehaviour::kClassID, &error, [&](Component& component) {
        static_cast<MonoBehaviour&>(component).AssignScript(scriptClass);
        gameObject.UpdateSupportedMessages(); // the script may want messages that nobody did so far
    });
}

Component* AddScriptComponentByName(GameObject& gameObject, std::string_view className, std::string& error) {
    const ScriptClass* scriptClass = FindScriptClassByName(className);
    return scriptClass ? AddScriptComponent(gameObject, *scriptClass, error) : nullptr;
}

Component* AddComponentByScriptType(GameObject& gameObject, const ComponentType& type) {
    const KeepDeletedObjects keep;
    std::string error;
    Component* component = nullptr;
    if (type.scriptClass)
        component = AddScriptComponent(gameObject, *type.scriptClass, error);
    else
        component = CheckComponentAddition(gameObject, type.classID, &error);
    if (!error.empty()) ReportMessage(error, kLogError, gameObject.GetInstanceID());
    // The script's first messages may have destroyed it.
    return component && Object::LookUpInstanceID(component->GetInstanceID()) == component ? component : nullptr;
}

Component* AddComponentByScriptName(GameObject& gameObject, std::string_view className) {
    const ComponentType type = FindComponentType(className);
    if (type.classID != -1) return AddComponentByScriptType(gameObject, type);
    ReportMessage("Can't add component because class '" + std::string(className) + "' doesn't exist!", kLogError,
                  gameObject.GetInstanceID());
    return nullptr;
}

std::string DescribeObject(const Object* object) {
    if (!object) return "null";
    const std::string className = object->GetClassID() == MonoBehaviour::kClassID
                                      ? static_cast<const MonoBehaviour*>(object)->GetScriptClassName()
                                      : "NuvakEngine." + std::string(object->GetClassName());
    return std::string(object->GetName()) + " (" + className + ")";
}

bool SendMessageToGameObject(GameObject& gameObject, std::string_view method, const ScriptArgument& argument) {
    const KeepDeletedObjects keep;
    bool isReceived = false;
    for (ComponentIndex i(gameObject); i < gameObject.GetComponentCount(); ++i)
        if (auto* script = DynamicCast<MonoBehaviour>(gameObject.GetComponentAtIndex(i)))
            isReceived |= script->CallMethodByName(method, argument);
    return isReceived;
}

} // namespace Nuvak
