// The base of all game logic. A script belongs to a component of a game object, gets the messages that it has methods
// for, and keeps its settings in public fields that it names in one line:
//
//     /// Opens when somebody comes near.
//     class Door : public Script {
//     public:
//         Ref<Transform> Visitor;
//         float Distance = 30;
//         SCRIPT_FIELDS(Visitor, Distance)
//
//         void Update();
//     };
//
// The constructor runs on the loading thread and touches only the script's own fields. ScriptMessages.h lists the
// messages.
#pragma once

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Loading/LoadedLevel.h"
#include "Runtime/Scripting/CloneObject.h"
#include "Runtime/Scripting/Coroutine.h"
#include "Runtime/Scripting/Ref.h"
#include "Runtime/Scripting/ScriptArray.h"
#include "Runtime/Scripting/ScriptComponents.h"
#include "Runtime/Scripting/ScriptFields.h"

namespace Nuvak {

class Script {
public:
    Script() = default;
    virtual ~Script() = default;
    Script(const Script&) = delete;
    Script& operator=(const Script&) = delete;

    template <class TransferFunction> void Transfer(TransferFunction&) {}

    MonoBehaviour& GetMonoBehaviour() const {
        if (!m_Component) throw NullReferenceException();
        return *m_Component;
    }
    GameObject& GetGameObject() const { return GetGameObjectOf(m_Component); }
    Transform& GetTransform() const { return GetTransformOf(m_Component); }
    std::string_view GetName() const { return GetMonoBehaviour().GetName(); }

    bool GetEnabled() const { return GetMonoBehaviour().GetEnabled(); }
    void SetEnabled(bool enabled) { GetMonoBehaviour().SetEnabled(enabled); }

    /// Runs a coroutine of this script up to its first wait.
    void StartCoroutine(Coroutine coroutine) { GetMonoBehaviour().StartCoroutine(std::move(coroutine)); }

    /// The first component of a type beside this one, or null. `T` is an engine class or a script class.
    template <class T> Ref<T> GetComponent() const { return GetComponent<T>(m_Component); }

    // What scripts do with other objects. Code outside of scripts writes `Script::Destroy(bike)`. A target is an engine
    // object, a script, or a reference to one; where a game object is needed, a component or script means its own.

    template <class Target> static GameObject& GetGameObject(Target&& target) {
        return GetGameObjectOf(ToObject(target));
    }
    template <class Target> static Transform& GetTransform(Target&& target) { return GetTransformOf(ToObject(target)); }

    template <class T, class Target> static Ref<T> GetComponent(Target&& target) {
        return ToRef<T>(GetComponentByScriptType(GetGameObject(target), ComponentType::Of<T>()));
    }
    template <class T, class Target> static ScriptArray<Ref<T>> GetComponents(Target&& target) {
        return ToRefs<T>(GetComponentsByScriptType(GetGameObject(target), ComponentType::Of<T>()));
    }
    /// Also those of all descendants, fathers before children.
    template <class T, class Target> static ScriptArray<Ref<T>> GetComponentsInChildren(Target&& target) {
        return ToRefs<T>(GetComponentsByScriptType(GetGameObject(target), ComponentType::Of<T>(), true));
    }
    /// Null, and the reason in the log, when it may not be there. A new script has had "Awake" and "OnEnable".
    template <class T, class Target> static Ref<T> AddComponent(Target&& target) {
        return ToRef<T>(AddComponentByScriptType(GetGameObject(target), ComponentType::Of<T>()));
    }

    // The same for the name of an engine class or a script class.
    template <class Target> static Ref<Component> GetComponent(Target&& target, std::string_view className) {
        return GetComponentByScriptType(GetGameObject(target), FindComponentType(className));
    }
    template <class Target> static Ref<Component> AddComponent(Target&& target, std::string_view className) {
        return AddComponentByScriptName(GetGameObject(target), className);
    }

    /// A new active game object with a transform at the origin.
    static Ref<GameObject> CreateGameObject(std::string_view name = "New Game Object");
    /// The first active game object of a name, or null. "a/b" leads down to a child, "/a" is one without a father.
    static Ref<GameObject> Find(std::string_view path);

    // Tags go by name. One that the project doesn't have is an error.
    static Ref<GameObject> FindGameObjectWithTag(std::string_view tag);
    static ScriptArray<Ref<GameObject>> FindGameObjectsWithTag(std::string_view tag);
    template <class Target> static std::string_view GetTag(Target&& target) {
        return TagManager::GetTagName(GetGameObject(target).GetTag());
    }
    template <class Target> static void SetTag(Target&& target, std::string_view tag) {
        GetGameObject(target).SetTag(ValidateTag(tag));
    }
    template <class Target> static bool CompareTag(Target&& target, std::string_view tag) {
        return GetGameObject(target).GetTag() == ValidateTag(tag);
    }

    /// Calls a method of every script of the game object that lists it as called by name.
    template <class Target> static void SendMessage(Target&& target, std::string_view method) {
        SendMessageTo(GetGameObject(target), method);
    }

    /// Copies an asset, or a game object with its components and descendants. Of a component it answers with the copy
    /// that belongs to the copied game object.
    template <class Target> static auto Instantiate(Target&& source) { return CloneTo(Ref(source), nullptr); }
    template <class Target>
    static auto Instantiate(Target&& source, const Vector3f& position, const Quaternionf& rotation) {
        const WorldPose pose = {position, rotation};
        return CloneTo(Ref(source), &pose);
    }

    /// Destroys by the end of the frame, or after some seconds. Nothing happens for null.
    template <class Target> static void Destroy(Target&& target, float seconds = 0) {
        if (Object* object = ToObject(target)) ScriptDestroyObject(*object, seconds);
    }
    /// Destroys at once. Refused, with an error in the log, while collisions and triggers are told.
    template <class Target> static void DestroyImmediate(Target&& target) { DestroyObjectImmediate(ToObject(target)); }
    /// It stays when another level replaces this one, with its game object, components and descendants.
    template <class Target> static void DontDestroyOnLoad(Target&& target) {
        if (const Object* object = ToObject(target)) KeepAcrossLevelLoads(*object);
    }

    /// "Bike (NuvakEngine.Rigidbody)", or "null".
    template <class Target> static std::string Describe(Target&& target) { return DescribeObject(ToObject(target)); }

private:
    friend MonoBehaviour;

    static Object* ToObject(Object& object) { return &object; }
    static Object* ToObject(const Script& script) { return script.m_Component; }
    template <class T> static Object* ToObject(T* target) { return target ? ToObject(*target) : nullptr; }
    template <class T> static Object* ToObject(const Ref<T>& target) { return ToObject(target.Get()); }
    template <class T> static Object* ToObject(Checked<T> target) { return ToObject(target.Get()); }

    template <class T> static Ref<T> ToRef(Object* object) { return FromEngineObject<T>(object); }
    template <class T, class U> static ScriptArray<Ref<T>> ToRefs(const std::vector<U*>& objects) {
        ScriptArray<Ref<T>> references;
        for (U* object : objects) references.Push(ToRef<T>(object));
        return references;
    }

    // These throw when there is none.
    static GameObject& GetGameObjectOf(Object* object);
    static Transform& GetTransformOf(Object* object);
    static Object* Clone(Object* source, const WorldPose* pose);
    template <class T> static Ref<T> CloneTo(const Ref<T>& source, const WorldPose* pose) {
        return ToRef<T>(Clone(ToObject(source), pose));
    }
    static int ValidateTag(std::string_view name);
    static void SendMessageTo(GameObject& gameObject, std::string_view method);

    MonoBehaviour* m_Component = nullptr;
    bool m_OwesStart = true;
};

inline bool MonoBehaviour::OwesStart(const Script& script) { return script.m_OwesStart; }

} // namespace Nuvak
