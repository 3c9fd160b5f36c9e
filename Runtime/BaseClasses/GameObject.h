// Scenes are made of game objects: named holders of components, which give them a place, a shape, a body or a
// behaviour.
#pragma once

#include "Runtime/BaseClasses/Messages.h"
#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Utilities/IntrusiveList.h"
#include "Runtime/Utilities/SmallVector.h"

namespace Nuvak {

/// Why a component stops being active.
enum DeactivateMode {
    kDeactivateByCode = 0,
    kDeactivateForLevelLoad = 1, ///< its game object is kept and comes back when the level stands
    kDeactivateToDestroy = 2,    ///< this component alone is being destroyed
    kDeactivateToDestroyAll = 3, ///< its whole game object is
};

/// What the components of a game object want to hear, so that senders can skip work that nobody wants.
enum SupportedMessages {
    kWantsCollisionStay = 1,
    kWantsCollisionEnterExit = 2,
    kWantsTransformChanged = 8,
    kWantsWillRenderObject = 16,
    kSupportedMessagesUnknown = -1, ///< of a game object that isn't active
};

class GameObject;

class Component : public EditorExtension {
    DECLARE_CLASS(Component, EditorExtension)
public:
    ~Component() override;

    Checked<GameObject> GetGameObject() const { return m_GameObject; }
    /// Null when it isn't in memory. On the loading thread, one that was read before this component.
    GameObject* FindLoadedGameObject() const;
    bool IsActive() const;

    /// The first component of a kind beside this one, or null.
    template <class T> Checked<T> GetComponent() const;

    /// The game object's name; the class name without one.
    std::string_view GetName() const override;
    void SetName(std::string_view name) override;
    void CheckConsistency() override;
    void ResetTransientState() override;

    virtual int GetSupportedMessages() { return 0; }
    virtual void SupportedMessagesDidChange(int) {}
    virtual void WillDestroy() {}
    virtual void Deactivate(DeactivateMode) {}

    /// Set while the component itself is told of its end.
    virtual bool IsBeingDestroyed() const { return false; }
    // What the rules for removing components ask. Scripts answer for their own classes.
    virtual std::string GetDisplayName() const { return std::string(GetClassName()); }
    virtual bool DependsOn(const Component& other) const;
    virtual bool IsSameKindAs(const Component& other) const { return GetClassID() == other.GetClassID(); }

    /// The NotificationManager wants to hear of the component's end.
    void SetObserved() { m_IsObserved = true; }

private:
    friend class GameObject;
    LazyObjectPtr<GameObject> m_GameObject;
    bool m_IsObserved = false;
};

class GameObject : public EditorExtension {
    DECLARE_CLASS(GameObject, EditorExtension)
public:
    int GetComponentCount() const { return static_cast<int>(m_Components.size()); }
    Component* GetComponentAtIndex(int index) const { return m_Components[static_cast<size_t>(index)].second; }
    /// The component's class, without loading it.
    int GetComponentClassIDAtIndex(int index) const { return m_Components[static_cast<size_t>(index)].first; }

    /// The first component of the class or one derived from it, or null.
    Component* FindComponentOfClass(int classID) const {
        for (const auto& [componentClassID, component] : m_Components)
            if (IsDerivedFromClassID(componentClassID, classID)) return component;
        return nullptr;
    }
    template <class T> Checked<T> GetComponent() const { return DynamicCast<T>(FindComponentOfClass(T::kClassID)); }
    int CountComponentsOfClass(int classID) const;
    /// -1 when the component isn't here.
    int FindComponentIndex(const Component* component) const;

    /// Attaches a component without asking whether it may be here, and awakes it.
    void AddComponentInternal(Component& component);
    /// Detaches it; the component lives on.
    void RemoveComponentAtIndex(int index);

    /// A game object of an asset file is a model for copies and never active itself.
    bool IsActive() const { return m_IsActive && !IsPersistent(); }
    void Activate();
    void Deactivate(DeactivateMode mode);

    /// Only an editor keeps this mark; to scripts nothing has it.
    bool IsStatic() const { return false; }
    void SetStatic(bool) {}

    /// Destruction begins: everything is deactivated and told. There is no way back.
    void WillDestroy();
    bool IsBeingDestroyed() const { return m_IsBeingDestroyed; }

    int GetLayer() const { return static_cast<int>(m_Layer); }
    void SetLayer(int layer);
    int GetTag() const { return m_Tag; }
    void SetTag(int tag);

    int GetSupportedMessages() const { return m_SupportedMessages; }
    int ComputeSupportedMessages();
    void UpdateSupportedMessages();

    /// Sends a message to every component whose class handles it.
    void DispatchMessage(MessageIdentifier message, const MessageData& data = {});
    bool AnyComponentHandlesMessage(MessageIdentifier message) const;

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;
    void ResetToDefaults() override;
    std::string_view GetName() const override { return m_Name; }
    void SetName(std::string_view name) override;
    void ResetTransientState() override;
    void SetHideFlags(int flags) override;

private:
    bool IsOwnComponent(size_t index) const;
    void LinkIntoActiveList();
    void LinkIntoNamedList();

    SmallVector<std::pair<int, LazyObjectPtr<Component>>, 3> m_Components; // with their class IDs
    uint32_t m_Layer = 0;
    uint16_t m_Tag = 0;
    bool m_IsActive = false;
    bool m_IsBeingDestroyed = false;
    int m_SupportedMessages = 0;
    std::string m_Name;
    ListNode<GameObject> m_ActiveNode{*this};
    ListNode<GameObject> m_NamedNode{*this};
};

/// The index in a loop over components that runs scripts. When they remove one, none of the others is passed over;
/// those that they add have their turn too.
///
///     for (ComponentIndex i(gameObject); i < gameObject.GetComponentCount(); ++i) ...
class ComponentIndex {
public:
    explicit ComponentIndex(const GameObject& gameObject) : m_GameObject(gameObject) { s_Innermost = this; }
    ~ComponentIndex() { s_Innermost = m_Outer; }
    ComponentIndex(const ComponentIndex&) = delete;
    ComponentIndex& operator=(const ComponentIndex&) = delete;

    operator int() const { return m_Index; }
    void operator++() { ++m_Index; }

    static void ComponentRemoved(const GameObject& gameObject, int index) {
        for (ComponentIndex* loop = s_Innermost; loop; loop = loop->m_Outer)
            if (&loop->m_GameObject == &gameObject && index <= loop->m_Index) --loop->m_Index;
    }

private:
    static inline ComponentIndex* s_Innermost = nullptr;

    const GameObject& m_GameObject;
    ComponentIndex* const m_Outer = s_Innermost;
    int m_Index = 0;
};

inline bool Component::IsActive() const {
    const GameObject* gameObject = GetGameObject();
    return gameObject && gameObject->IsActive();
}

template <class T> Checked<T> Component::GetComponent() const {
    const GameObject* gameObject = GetGameObject();
    return gameObject ? gameObject->GetComponent<T>() : nullptr;
}

/// All active game objects, in the order in which they became active. Tag searches walk the first list only.
struct ActiveGameObjectLists {
    List<GameObject> tagged;
    List<GameObject> untagged;

    List<GameObject>& ForTag(int tag) { return tag ? tagged : untagged; }
    bool IsEmpty() const { return tagged.empty() && untagged.empty(); }
};
ActiveGameObjectLists& GetActiveGameObjectLists();
/// Those of one name, in the order in which they became active or got it. Null when there are none.
ActiveGameObjectLists* FindActiveGameObjectsNamed(std::string_view name);

} // namespace Nuvak
