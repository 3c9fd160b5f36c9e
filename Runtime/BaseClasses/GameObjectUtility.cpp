#include "Runtime/BaseClasses/GameObjectUtility.h"

#include "Runtime/BaseClasses/ScriptAdder.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <array>

namespace Nuvak {

namespace {

struct Requirement {
    std::string_view className;
    std::string_view requiredName;
};

/// A class passes its requirements on to the classes derived from it.
constexpr Requirement kRequirements[] = {
    {"Renderer", "Transform"},
    {"MeshFilter", "Transform"},
    {"ParticleAnimator", "Transform"},
    {"ParticleEmitter", "Transform"},
    {"WorldParticleCollider", "Transform"},
    {"Camera", "Transform"},
    {"Light", "Transform"},
    {"Rigidbody", "Transform"},
    {"GUIElement", "Transform"},
    {"AudioSource", "Transform"},
    {"AudioListener", "Transform"},
    {"AudioReverbZone", "Transform"},
    {"AudioLowPassFilter", "AudioBehaviour"},
    {"AudioEchoFilter", "AudioBehaviour"},
    {"AudioDistortionFilter", "AudioBehaviour"},
    {"AudioReverbFilter", "AudioBehaviour"},
    {"AudioHighPassFilter", "AudioBehaviour"},
    {"AudioChorusFilter", "AudioBehaviour"},
    {"TextMesh", "Transform"},
    {"Collider", "Transform"},
    {"Joint", "Rigidbody"},
    {"ConstantForce", "Rigidbody"},
    {"FlareLayer", "Camera"},
    {"GUILayer", "Camera"},
    {"Halo", "Transform"},
};

constexpr std::string_view kAllowedSeveralTimes[] = {"HingeJoint",  "FixedJoint", "CharacterJoint", "ConfigurableJoint",
                                                     "AudioSource", "Skybox",     "MonoBehaviour",  "NetworkView"};

std::array<std::set<int>, kClassIDBound> BuildRequirements() {
    std::array<std::set<int>, kClassIDBound> required;
    for (const Requirement& requirement : kRequirements) {
        const int classID = ClassNameToID(requirement.className);
        const int requiredID = ClassNameToID(requirement.requiredName);
        if (classID == -1 || requiredID == -1) continue;
        for (const int derived : CollectDerivedClassIDs(classID, false))
            required[static_cast<size_t>(derived)].insert(requiredID);
    }
    return required;
}

std::string Quote(std::string_view text) { return '\'' + std::string(text) + '\''; }

/// False, and a message naming what could be added instead, for an abstract class.
bool CheckRequiredComponentClass(const GameObject& gameObject, int classID, std::string& error) {
    if (!FindRegisteredClass(classID)->entry->isAbstract) return true;
    std::string choices;
    for (const int derived : CollectDerivedClassIDs(classID, true))
        choices += (choices.empty() ? "" : " or ") + Quote(ClassIDToName(derived));
    error = "Adding component failed. Add required component of type " + choices + " to the game object " +
            Quote(gameObject.GetName()) + " first.";
    return false;
}

Component* Refuse(std::string* error, const std::string& reason) {
    if (error) *error = reason;
    return nullptr;
}

} // namespace

const std::set<int>& GetRequiredComponentClasses(int classID) {
    static const auto required = BuildRequirements();
    return required[static_cast<size_t>(classID)];
}

bool ComponentAllowsMultiple(int classID) {
    return std::ranges::find(kAllowedSeveralTimes, ClassIDToName(classID)) != std::end(kAllowedSeveralTimes);
}

bool AddRequiredComponent(GameObject& gameObject, int classID) {
    std::string error;
    if (gameObject.CountComponentsOfClass(classID) > 0 || (CheckRequiredComponentClass(gameObject, classID, error) &&
                                                           CheckComponentAddition(gameObject, classID, &error)))
        return true;
    ReportMessage(error, kLogError, gameObject.GetInstanceID());
    return false;
}

bool AddRequiredComponents(GameObject& gameObject, int classID) {
    return std::ranges::all_of(GetRequiredComponentClasses(classID),
                               [&](int required) { return AddRequiredComponent(gameObject, required); });
}

Component* CheckComponentAddition(GameObject& gameObject, int classID, std::string* error) {
    const std::string className(ClassIDToName(classID));
    if (!FindRegisteredClass(classID) || !IsDerivedFromClassID(classID, Component::kClassID))
        return Refuse(error, "Can't add component because " + Quote(className) + " is not derived from Component.");
    if (gameObject.CountComponentsOfClass(classID) > 0 && !ComponentAllowsMultiple(classID))
        return Refuse(error, "Can't add component " + Quote(className) + " to " + std::string(gameObject.GetName()) +
                                 " because such a component is already added to the game object!");
    if (!AddRequiredComponents(gameObject, classID)) return nullptr;
    if (className == "MonoBehaviour")
        return Refuse(error, "Can't add script behaviour because the script couldn't be found.");
    if (FindRegisteredClass(classID)->entry->isAbstract)
        return Refuse(error, "Cannot add component of type " + Quote(className) +
                                 " because it is abstract. Add component of type that is derived from " +
                                 Quote(className) + " instead.");
    return ProduceAndAttachComponent(gameObject, classID, error);
}

Component* ProduceAndAttachComponent(GameObject& gameObject, int classID, std::string* error,
                                     const std::function<void(Component&)>& prepare) {
    auto* component = static_cast<Component*>(Object::CreateObjectOfClass(classID));
    if (!component)
        return Refuse(error, "Can't add component because the component " + Quote(ClassIDToName(classID)) +
                                 " can't be produced.");
    component->ResetToDefaults();
    gameObject.AddComponentInternal(*component);
    if (prepare) prepare(*component);
    ResetAndAwakeComponent(*component, kAwakeInstantiated);
    return component;
}

void ResetAndAwakeComponent(Component& component, AwakeMode mode) {
    component.ResetToDefaults();
    component.Reset();
    component.Awake(mode);
}

static ScriptAdder s_ScriptAdder = nullptr;

void SetScriptAdder(ScriptAdder adder) { s_ScriptAdder = adder; }

Component* AddComponentByClassName(GameObject& gameObject, std::string_view className, std::string* error) {
    constexpr std::string_view prefix = "NuvakEngine.";
    if (className.starts_with(prefix)) className.remove_prefix(prefix.size());
    const int classID = ClassNameToID(className);
    if (classID != -1) return CheckComponentAddition(gameObject, classID, error);

    std::string reason = "Can't add component because class " + Quote(className) + " doesn't exist!";
    Component* script = s_ScriptAdder ? s_ScriptAdder(gameObject, className, reason) : nullptr;
    return script ? script : Refuse(error, reason);
}

GameObject& CreateGameObjectWithComponents(std::string_view name, std::initializer_list<std::string_view> classNames) {
    auto* gameObject = CreateObject<GameObject>();
    gameObject->SetName(name);
    gameObject->Awake(kAwakeInstantiated);
    gameObject->Activate();
    for (const std::string_view className : classNames) {
        std::string error;
        if (!AddComponentByClassName(*gameObject, className, &error)) ReportMessage(error);
    }
    return *gameObject;
}

bool CanRemoveComponent(const Component& component, std::string& error) {
    const GameObject* gameObject = component.GetGameObject();
    if (!gameObject || gameObject->FindComponentIndex(&component) == -1) return false;
    if (component.GetClassID() == Transform::kClassID) {
        error =
            "Can't destroy Transform component. If you want to destroy the game object please call 'Destroy' on the "
            "game object instead. Destroying the transform component is not allowed.";
        return false;
    }

    std::string dependants;
    int sameKind = 0;
    for (int i = 0; i < gameObject->GetComponentCount(); ++i) {
        const Component& other = *gameObject->GetComponentAtIndex(i);
        if (other.DependsOn(component)) dependants += (dependants.empty() ? "" : ", ") + other.GetDisplayName();
        if (other.IsSameKindAs(component)) ++sameKind;
    }
    if (dependants.empty() || sameKind > 1) return true;
    error = "Can't remove " + component.GetDisplayName() + " because " + dependants + " depends on it";
    return false;
}

static void PrepareHierarchyForDestroy(GameObject& gameObject) {
    // Somebody who is told of the end may destroy a father, too.
    if (!gameObject.IsBeingDestroyed()) gameObject.WillDestroy();
    if (const Transform* transform = gameObject.GetComponent<Transform>())
        for (int i = 0; i < transform->GetChildCount(); ++i)
            if (GameObject* child = transform->GetChild(i)->GetGameObject()) PrepareHierarchyForDestroy(*child);
}

static void DeleteHierarchy(GameObject& gameObject) {
    if (const Transform* transform = gameObject.GetComponent<Transform>())
        for (int i = 0; i < transform->GetChildCount(); ++i)
            if (GameObject* child = transform->GetChild(i)->GetGameObject()) DeleteHierarchy(*child);
    for (int i = 0; i < gameObject.GetComponentCount(); ++i) Object::DeleteObject(gameObject.GetComponentAtIndex(i));
    Object::DeleteObject(&gameObject);
}

static void DestroyComponent(Component& component, bool force) {
    GameObject* gameObject = component.GetGameObject();
    if (!gameObject) {
        component.WillDestroy();
        Object::DeleteObject(&component);
        return;
    }
    std::string error;
    if (!force && !CanRemoveComponent(component, error)) {
        ReportMessage(error, kLogError, component.GetInstanceID());
        return;
    }
    // What the component is told here may destroy it.
    const auto isGone = [&, instanceID = component.GetInstanceID()] {
        return Object::LookUpInstanceID(instanceID) != &component;
    };
    component.Deactivate(kDeactivateToDestroy); // a game object that is switching off hasn't come to all of them yet
    if (isGone()) return;
    component.WillDestroy();
    if (isGone()) return;
    component.Deactivate(kDeactivateToDestroy); // a script that heard of its end may have switched the object on again
    if (isGone()) return;
    gameObject->RemoveComponentAtIndex(gameObject->FindComponentIndex(&component));
    Object::DeleteObject(&component);
}

void DestroyObjectImmediate(Object* object, bool force) {
    if (IsImmediateDestroyDisallowed()) {
        ReportMessage(
            "Destroying object immediately is not permitted during physics trigger and contact callbacks. You "
            "must use Destroy instead.",
            kLogError, object ? object->GetInstanceID() : 0);
        return;
    }
    if (!object) return;

    const KeepDeletedObjects keep;
    auto* component = DynamicCast<Component>(object);
    auto* gameObject = component ? component->GetGameObject().Get() : DynamicCast<GameObject>(object);
    if ((gameObject && gameObject->IsBeingDestroyed()) || (component && component->IsBeingDestroyed())) {
        ReportMessage("Destroying object multiple times. Don't use DestroyImmediate on the same object in OnDisable or "
                      "OnDestroy.");
        return;
    }
    if (component)
        DestroyComponent(*component, force);
    else if (gameObject) {
        PrepareHierarchyForDestroy(*gameObject);
        if (Transform* transform = gameObject->GetComponent<Transform>()) transform->RemoveFromParent();
        DeleteHierarchy(*gameObject);
    } else
        Object::DeleteObject(object);
}

void DestroyGameObjects(const std::function<std::vector<int>()>& list) {
    constexpr int kMostRounds = 10;
    for (int round = 0; round < kMostRounds; ++round) {
        const std::vector<int> leaving = list();
        if (leaving.empty()) return;
        ForEachLiving<GameObject>(leaving, [](GameObject& gameObject) { DestroyObjectImmediate(&gameObject); });
    }
}

void BroadcastToActiveGameObjects(MessageIdentifier message, const MessageData& data) {
    const auto isActive = [](const GameObject& gameObject) { return gameObject.IsActive(); };
    ForEachLiving<GameObject>(FindInstanceIDs<GameObject>(isActive), [&](GameObject& gameObject) {
        if (isActive(gameObject)) gameObject.DispatchMessage(message, data);
    });
}

GameObject* FindGameObjectWithTag(int tag) {
    for (GameObject& gameObject : GetActiveGameObjectLists().tagged)
        if (gameObject.GetTag() == tag) return &gameObject;
    return nullptr;
}

std::vector<GameObject*> FindGameObjectsWithTag(int tag) {
    std::vector<GameObject*> found;
    for (GameObject& gameObject : GetActiveGameObjectLists().tagged)
        if (gameObject.GetTag() == tag) found.push_back(&gameObject);
    return found;
}

} // namespace Nuvak
