#include "Runtime/BaseClasses/GameObject.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/NotificationManager.h"
#include "Runtime/BaseClasses/ObjectSource.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Thread.h"

#include <algorithm>
#include <unordered_map>

namespace Nuvak {

namespace {

/// The active game objects by name. Newcomers are sorted in by the next search, so that loading a level and making
/// short-lived objects hash nothing. An object leaves its list without a word, so the names that nobody has any more
/// are swept out whenever the number of names has doubled.
class NameIndex {
public:
    using Node = ListNode<GameObject> GameObject::*;

    /// `node` is the member by which game objects stand in the index.
    void Add(GameObject& gameObject, Node node) {
        m_Node = node;
        m_Newcomers.push_back(gameObject.*node);
    }

    ActiveGameObjectLists* Find(std::string_view name) {
        for (GameObject& newcomer : m_Newcomers)
            FindOrAdd(std::string(newcomer.GetName())).ForTag(newcomer.GetTag()).push_back(newcomer.*m_Node);
        const auto found = m_Lists.find(name);
        return found != m_Lists.end() && !found->second.IsEmpty() ? &found->second : nullptr;
    }

private:
    ActiveGameObjectLists& FindOrAdd(const std::string& name) {
        if (m_Lists.size() > m_SweepSize) {
            std::erase_if(m_Lists, [](const auto& entry) { return entry.second.IsEmpty(); });
            m_SweepSize = std::max(kLeastSweepSize, 2 * m_Lists.size());
        }
        return m_Lists[name];
    }

    static constexpr size_t kLeastSweepSize = 1024;

    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };

    std::unordered_map<std::string, ActiveGameObjectLists, Hash, std::equal_to<>> m_Lists;
    List<GameObject> m_Newcomers;
    Node m_Node = nullptr;
    size_t m_SweepSize = kLeastSweepSize;
};

NameIndex& GetNameIndex() {
    static auto* index = new NameIndex; // outlives every game object with static storage
    return *index;
}

} // namespace

ActiveGameObjectLists* FindActiveGameObjectsNamed(std::string_view name) { return GetNameIndex().Find(name); }

ActiveGameObjectLists& GetActiveGameObjectLists() {
    static auto* lists = new ActiveGameObjectLists; // outlives every game object with static storage
    return *lists;
}

Component::~Component() {
    if (!m_IsObserved) return;
    if (auto* notifications = GetManager<NotificationManager>()) notifications->PostDestroyed(*this);
}

GameObject* Component::FindLoadedGameObject() const {
    const int instanceID = m_GameObject.GetInstanceID();
    if (CurrentThreadIsMainThread()) return DynamicCast<GameObject>(Object::LookUpInstanceID(instanceID));
    ObjectSource* source = GetObjectSource();
    return source ? DynamicCast<GameObject>(source->FindPendingObject(instanceID)) : nullptr;
}

/// The game object's name, below those of its fathers if they are there. Also for one of a damaged file, before it is
/// repaired.
static std::string DescribePlace(const GameObject& gameObject) {
    constexpr int kMostFathers = 20; // they may stand in a circle
    std::string place(gameObject.GetName());
    if (!CurrentThreadIsMainThread()) return place; // nothing may be loaded for a report
    const Transform* transform = gameObject.IsActive() ? gameObject.GetComponent<Transform>().Get() : nullptr;
    const Transform* father = transform ? transform->GetParent().Get() : nullptr;
    for (int i = 0; father && i < kMostFathers; ++i, father = father->GetParent())
        place = std::string(father->GetName()) + "/" + place;
    return place;
}

ReportedObject DescribeForReport(const Object* object) {
    if (!object) return {};
    const int id = object->GetInstanceID();
    if (!IsDerivedFromClassID(object->GetClassID(), Component::kClassID))
        return {id, std::string(object->GetName()) + ":" + std::string(object->GetClassName())};
    const auto* component = static_cast<const Component*>(object);
    const GameObject* gameObject = component->FindLoadedGameObject();
    return {id, (gameObject ? DescribePlace(*gameObject) : "") + ":" + component->GetDisplayName()};
}

std::string_view Component::GetName() const {
    const GameObject* gameObject = GetGameObject();
    return gameObject ? gameObject->GetName() : GetClassName();
}

void Component::SetName(std::string_view name) {
    if (GameObject* gameObject = GetGameObject()) gameObject->SetName(name);
}

void Component::CheckConsistency() {
    Super::CheckConsistency();
    const GameObject* gameObject = GetGameObject();
    if (!gameObject || gameObject->FindComponentIndex(this) != -1) return;
    ReportMessage("CheckConsistency: Game object doesn't know its component", kLogError, GetInstanceID());
    m_GameObject = nullptr;
}

void Component::ResetTransientState() {
    Super::ResetTransientState();
    m_GameObject = nullptr;
}

bool Component::DependsOn(const Component& other) const {
    return GetRequiredComponentClasses(GetClassID()).contains(other.GetClassID());
}

template <class TransferFunction> void Component::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_GameObject, "m_GameObject", kStrongReference);
}

int GameObject::CountComponentsOfClass(int classID) const {
    return static_cast<int>(std::ranges::count_if(
        m_Components, [&](const auto& entry) { return IsDerivedFromClassID(entry.first, classID); }));
}

int GameObject::FindComponentIndex(const Component* component) const {
    for (int i = 0; i < GetComponentCount(); ++i)
        if (GetComponentAtIndex(i) == component) return i;
    return -1;
}

void GameObject::AddComponentInternal(Component& component) {
    m_Components.push_back({component.GetClassID(), &component});
    component.SetHideFlags(GetHideFlags());
    component.m_GameObject = this;
    component.Awake(IsActive() ? kAwakeActivated : kAwakeCreated);
    DispatchMessage("OnDidAddComponent", component);
    UpdateSupportedMessages();
}

void GameObject::RemoveComponentAtIndex(int index) {
    Component* component = GetComponentAtIndex(index);
    m_Components.erase(m_Components.begin() + index);
    ComponentIndex::ComponentRemoved(*this, index);
    if (component) component->m_GameObject = nullptr;
    UpdateSupportedMessages();
}

void GameObject::Activate() {
    if (m_IsActive || m_IsBeingDestroyed) return;
    const KeepDeletedObjects keep; // scripts may destroy this object
    m_IsActive = true;
    // Until a script switches it off again.
    for (ComponentIndex i(*this); m_IsActive && i < GetComponentCount(); ++i) {
        Component* component = GetComponentAtIndex(i);
        component->m_GameObject = this;
        component->Awake(kAwakeActivated);
    }
    LinkIntoActiveList();
}

void GameObject::Deactivate(DeactivateMode mode) {
    if (!m_IsActive) return;
    const KeepDeletedObjects keep; // scripts may destroy this object
    m_IsActive = false;
    for (ComponentIndex i(*this); !m_IsActive && i < GetComponentCount(); ++i) GetComponentAtIndex(i)->Deactivate(mode);
    if (m_IsActive) return; // a script has switched it on again
    m_ActiveNode.RemoveFromList();
    m_NamedNode.RemoveFromList();
}

void GameObject::WillDestroy() {
    const KeepDeletedObjects keep; // scripts may destroy this object
    m_IsBeingDestroyed = true;
    Deactivate(kDeactivateToDestroyAll);
    for (int i = 0; i < GetComponentCount(); ++i) GetComponentAtIndex(i)->WillDestroy();
}

void GameObject::SetName(std::string_view name) {
    if (name == m_Name) return;
    m_Name = name;
    LinkIntoNamedList();
}

void GameObject::SetLayer(int layer) {
    if (layer < 0 || layer >= 32) {
        ReportMessage("A game object can only be in one layer. The layer needs to be in the range [0...31]");
        return;
    }
    m_Layer = static_cast<uint32_t>(layer);
    DispatchMessage("OnLayersChanged");
}

void GameObject::SetTag(int tag) {
    m_Tag = static_cast<uint16_t>(tag);
    LinkIntoActiveList();
    DispatchMessage("OnLayersChanged");
}

int GameObject::ComputeSupportedMessages() {
    m_SupportedMessages = 0;
    for (int i = 0; i < GetComponentCount(); ++i) m_SupportedMessages |= GetComponentAtIndex(i)->GetSupportedMessages();
    return m_SupportedMessages;
}

void GameObject::UpdateSupportedMessages() {
    const int before = std::exchange(m_SupportedMessages, kSupportedMessagesUnknown);
    if (Transform* transform = GetComponent<Transform>()) transform->ListenersChanged();
    if (m_IsBeingDestroyed || !IsActive() || ComputeSupportedMessages() == before) return;
    for (int i = 0; i < GetComponentCount(); ++i)
        GetComponentAtIndex(i)->SupportedMessagesDidChange(m_SupportedMessages);
}

void GameObject::LinkIntoActiveList() {
    m_ActiveNode.RemoveFromList();
    if (IsActive()) GetActiveGameObjectLists().ForTag(m_Tag).push_back(m_ActiveNode);
    LinkIntoNamedList();
}

void GameObject::LinkIntoNamedList() {
    m_NamedNode.RemoveFromList();
    if (m_ActiveNode.IsInList()) GetNameIndex().Add(*this, &GameObject::m_NamedNode);
}

void GameObject::DispatchMessage(MessageIdentifier message, const MessageData& data) {
    const KeepDeletedObjects keep; // scripts may destroy this object
    for (ComponentIndex i(*this); i < GetComponentCount(); ++i) {
        const auto& [classID, component] = m_Components[static_cast<size_t>(i)];
        if (HasMessageCallback(classID, message) && component.Get()) DispatchMessageToObject(*component, message, data);
    }
}

bool GameObject::AnyComponentHandlesMessage(MessageIdentifier message) const {
    return std::ranges::any_of(m_Components, [&](const auto& entry) {
        return HasMessageCallback(entry.first, message) && entry.second.Get() &&
               CanHandleMessage(*entry.second.Get(), message);
    });
}

void GameObject::Awake(AwakeMode mode) {
    Super::Awake(mode);
    UpdateSupportedMessages();
    LinkIntoActiveList();
}

/// Whether the component belongs here, and only once: another time it would be awoken and destroyed again, and a second
/// transform would lead into a second hierarchy.
inline bool GameObject::IsOwnComponent(size_t index) const {
    const auto& [classID, component] = m_Components[index];
    if (!component || component->m_GameObject.Get() != this) return false;
    for (const auto& [otherClassID, other] : std::span(m_Components.begin(), index))
        if (other.Get() == component.Get() || (classID == Transform::kClassID && otherClassID == classID)) return false;
    return true;
}

void GameObject::CheckConsistency() {
    Super::CheckConsistency();
    m_Layer &= 31;

    for (size_t i = 0; i < m_Components.size();) {
        auto& [classID, pointer] = m_Components[i];
        const int componentID = pointer.GetInstanceID();
        Component* component = pointer;
        if (component) classID = component->GetClassID();
        if (IsOwnComponent(i)) {
            ++i;
            continue;
        }
        const std::string name(ClassIDToName(classID));
        ReportMessage(component || IsObjectAvailable(componentID)
                          ? "Failed to load component (" + name + ")! Removing it!"
                          : "Component " + name + " could not be loaded when loading game object. Cleaning up!",
                      kLogError, GetInstanceID());
        m_Components.erase(m_Components.begin() + i);
        if (!component || FindComponentIndex(component) != -1) continue;
        component->SetHideFlags(kHideAndDontSave);
        if (component->m_GameObject.Get() != this) continue;
        component->m_GameObject = nullptr;
        if (auto* transform = DynamicCast<Transform>(component)) transform->LeaveHierarchy();
    }

    if (!GetComponent<Transform>()) {
        ReportMessage("Transform component could not be found on game object. Adding one!", kLogError, GetInstanceID());
        ProduceAndAttachComponent(*this, Transform::kClassID);
    }
}

void GameObject::ResetToDefaults() {
    Super::ResetToDefaults();
    m_Layer = 0;
    m_Tag = 0;
}

void GameObject::ResetTransientState() {
    Super::ResetTransientState();
    m_Components.clear();
}

void GameObject::SetHideFlags(int flags) {
    Super::SetHideFlags(flags);
    for (int i = 0; i < GetComponentCount(); ++i) GetComponentAtIndex(i)->SetHideFlags(flags);
}

template <class TransferFunction> void GameObject::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Components, "m_Component", kStrongReference);
    transfer.Transfer(m_Layer, "m_Layer");
    transfer.Transfer(m_Name, "m_Name");
    transfer.Transfer(m_Tag, "m_Tag");
    transfer.Transfer(m_IsActive, "m_IsActive");

    if constexpr (TransferFunction::kIsReading)
        for (auto& [classID, component] : m_Components)
            if (!FindRegisteredClass(classID)) classID = Object::kClassID;
}

IMPLEMENT_CLASS(Component)
IMPLEMENT_CLASS(GameObject)

} // namespace Nuvak
