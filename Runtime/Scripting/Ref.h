// References of scripts to objects: engine objects and other scripts. A reference is null from the moment its object is
// destroyed, and following it then ends the script's message with an error instead of the game. It keeps assets in
// memory.
//
//     Ref<Transform> Target;                       // a stored field: named in SCRIPT_FIELDS, set by the scene
//     if (Target) LookAt(Target->GetPosition());
//
// Getters of engine classes answer with a `Checked` pointer, which may be followed at once or put into a Ref.
#pragma once

#include "Runtime/BaseClasses/Checked.h"
#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Serialize/FieldKinds.h"

namespace Nuvak {

/// The part that is the same for all types. Reading only stores an ID, on any thread; the object is looked for, and
/// loaded, when it is first needed.
class ObjectReference {
public:
    ObjectReference() = default;
    explicit ObjectReference(Object* object)
        : m_Handle(object ? &object->RetainHandle() : nullptr), m_InstanceID(object ? object->GetInstanceID() : 0) {}
    ObjectReference(const ObjectReference& other) : m_InstanceID(other.m_InstanceID) {
        // Objects made at run time have no file that could give them back, so each reference to them counts.
        if (!other.m_Handle && m_InstanceID < 0) other.Hold(Object::LookUpInstanceID(m_InstanceID));
        m_Handle = other.m_Handle;
        if (m_Handle) ++m_Handle->count;
    }
    ObjectReference(ObjectReference&& other) noexcept
        : m_Handle(std::exchange(other.m_Handle, nullptr)), m_InstanceID(std::exchange(other.m_InstanceID, 0)) {}
    ObjectReference& operator=(ObjectReference other) noexcept {
        std::swap(m_Handle, other.m_Handle);
        std::swap(m_InstanceID, other.m_InstanceID);
        return *this;
    }
    ~ObjectReference() { LetGo(); }

    int GetInstanceID() const { return m_InstanceID; }
    /// Holds nothing until the reference is used.
    void SetInstanceID(int instanceID) {
        LetGo();
        m_InstanceID = instanceID;
    }

protected:
    void Hold(Object* object) const {
        if (object) m_Handle = &object->RetainHandle();
    }

    mutable ObjectHandle* m_Handle = nullptr; // from the first use on
    int m_InstanceID = 0;

private:
    void LetGo() {
        if (m_Handle) Object::ReleaseHandle(*std::exchange(m_Handle, nullptr));
    }
};

/// A script is reached through its component.
template <class T>
concept ScriptType = std::derived_from<T, Script>;

/// Scripts and engine objects as what references refer to, and back. The object must be of the type.
template <class T> Object* ToEngineObject(T* target) {
    if constexpr (ScriptType<T>)
        return target ? &target->GetMonoBehaviour() : nullptr;
    else
        return target;
}
template <class T> T* FromEngineObject(Object* object) {
    if constexpr (ScriptType<T>)
        return object ? static_cast<T*>(static_cast<MonoBehaviour*>(object)->GetScript()) : nullptr;
    else
        return static_cast<T*>(object);
}

/// `T` is an engine class or a script class.
template <class T> class Ref : public ObjectReference {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    template <class U>
    requires std::convertible_to<U*, T*> Ref(U* object) : ObjectReference(ToEngineObject(object)) {}
    template <class U>
    requires std::convertible_to<U*, T*> Ref(U& object) : ObjectReference(ToEngineObject(&object)) {}
    template <class U>
    requires std::convertible_to<U*, T*> Ref(const Ref<U>& other) : ObjectReference(other) {}
    template <class U>
    requires std::convertible_to<U*, T*> Ref(Checked<U> object) : Ref(object.Get()) {}

    /// Null once the object is destroyed, and for an object of another class.
    T* Get() const {
        if (!m_Handle && m_InstanceID != 0) [[unlikely]] {
            Object* object = FindOrLoadObject(m_InstanceID);
            if (IsOfType(object)) Hold(object);
        }
        return m_Handle ? FromEngineObject<T>(m_Handle->object) : nullptr;
    }
    operator T*() const { return Get(); }

    T& operator*() const { return *operator->(); }
    T* operator->() const {
        T* object = Get();
        if (!object) [[unlikely]]
            ThrowNullReference();
        return object;
    }

    static std::string_view GetTargetClassName() {
        if constexpr (ScriptType<T>)
            return GetTypeName<T>();
        else
            return GetClassTableEntry(T::kClassID).name;
    }

private:
    static bool IsOfType(Object* object) {
        if constexpr (ScriptType<T>) {
            auto* component = DynamicCast<MonoBehaviour>(object);
            return component && dynamic_cast<T*>(component->GetScript());
        } else
            return DynamicCast<T>(object);
    }
};

template <class T> Ref(T*) -> Ref<T>;
template <std::derived_from<Object> T> Ref(T&) -> Ref<T>;
template <ScriptType T> Ref(T&) -> Ref<T>;
template <class T> Ref(Checked<T>) -> Ref<T>;

} // namespace Nuvak
