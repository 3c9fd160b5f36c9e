// Objects that come and go on all peers at once. Whoever begins it writes the call, and then carries it out as those do
// who receive it.
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Network/NetworkManager.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Scripting/ObjectCopy.h"
#include "Runtime/Scripting/ScriptClass.h"

#include <algorithm>

namespace Nuvak {

namespace {

constexpr uint8_t kWholeGameObject = 255;

GameObject* GetGameObjectOf(Object& object) {
    auto* component = DynamicCast<Component>(&object);
    return component ? component->GetGameObject().Get() : DynamicCast<GameObject>(&object);
}

/// Depth first.
template <class T> void CollectComponents(const GameObject& gameObject, std::vector<T*>& found) {
    for (int i = 0; i < gameObject.GetComponentCount(); ++i)
        if (T* component = DynamicCast<T>(gameObject.GetComponentAtIndex(i))) found.push_back(component);
    const Transform* transform = gameObject.GetComponent<Transform>();
    for (int i = 0; transform && i < transform->GetChildCount(); ++i)
        if (const GameObject* child = transform->GetChild(i)->GetGameObject()) CollectComponents(*child, found);
}

template <class T> std::vector<T*> CollectComponents(const GameObject& root) {
    std::vector<T*> found;
    CollectComponents(root, found);
    return found;
}

void AssignViewIDs(const GameObject& root, std::span<const NetworkViewID> ids) {
    const std::vector<NetworkView*> views = CollectComponents<NetworkView>(root);
    for (size_t i = 0; i < std::min(views.size(), ids.size()); ++i) views[i]->SetViewID(ids[i]);
    if (views.size() != ids.size())
        NetworkError("Network.Instantiate received non-matching number of view id's as contained in prefab");
}

void SendNetworkInstantiate(const GameObject& root, const NetworkMessageInfo& info) {
    for (MonoBehaviour* component : CollectComponents<MonoBehaviour>(root)) {
        if (component->IsBeingDestroyed()) continue;
        if (!component->GetScript())
            NetworkError("Network instantiated object, %s, has a missing script component attached",
                         component->GetName());
        else if (const auto method = component->GetScriptClass().OnNetworkInstantiate)
            GuardScriptCall(component, "OnNetworkInstantiate", [&] { method(*component->GetScript(), info); });
    }
}

} // namespace

struct NetworkManager::InstantiateCall {
    int group = 0;
    GUID asset = {};
    uint8_t componentIndex = kWholeGameObject;
    WorldPose pose = {};
    std::vector<NetworkViewID> viewIDs = {};

    void Serialize(StatePacker& packer) {
        packer.Serialize(group);
        for (uint32_t& word : asset.words) packer.Serialize(reinterpret_cast<int&>(word));
        packer.Serialize(componentIndex);
        packer.Serialize(pose.position);
        packer.Serialize(pose.rotation);
        int count = static_cast<int>(viewIDs.size());
        packer.Serialize(count);
        // One by one: a count from the network is good only as far as IDs follow.
        for (size_t i = 0; i < static_cast<uint32_t>(count) && packer.IsOk(); ++i)
            packer.Serialize(packer.IsReading() ? viewIDs.emplace_back() : viewIDs[i]);
    }
};

Object* NetworkManager::Instantiate(Object& prefab, const WorldPose& pose, int group) {
    if (!CheckIsInSession("Network.Instantiate")) return nullptr;
    const GameObject* root = GetGameObjectOf(prefab);
    const auto asset = m_PrefabToAsset.find(root ? root->GetInstanceID() : 0);
    if (!root || asset == m_PrefabToAsset.end() || !IsGroup(group)) {
        NetworkError("Network.Instantiate of '%s' needs a prefab that the NetworkManager lists, and a group between 0 "
                     "and 31.",
                     prefab.GetName());
        return nullptr;
    }
    InstantiateCall order = {.group = group, .asset = asset->second, .pose = pose};
    if (const auto* component = DynamicCast<Component>(&prefab))
        order.componentIndex = static_cast<uint8_t>(root->FindComponentIndex(component));
    order.viewIDs.resize(CollectComponents<NetworkView>(*root).size());
    for (NetworkViewID& id : order.viewIDs)
        if (id = AllocateViewID(); !id.IsAssigned()) return nullptr;

    BitWriter body;
    StatePacker packer(body);
    order.Serialize(packer);
    return ExecuteInstantiate({std::string(kInstantiateRPC), body.GetReader(), GetNetworkTime()}, order,
                              GetOwnPlayer());
}

void NetworkManager::ReceiveInstantiate(const ConnectedPlayer& sender, const RemoteCallMessage& call) {
    InstantiateCall order;
    StatePacker packer(call.body);
    order.Serialize(packer);
    if (!packer.IsOk()) return NetworkError("Network.Instantiate is cut short or holds invalid numbers.");
    if (!sender.IsReceivingEnabled(order.group))
        return NetworkInfo("Network.Instantiate was ignored since the group of the network view is disabled.");
    const auto isFreeForSender = [&](const NetworkViewID& id) {
        return FindOwner(id) == sender.id && !m_Views.Find(id);
    };
    if (IsServer() && !std::ranges::all_of(order.viewIDs, isFreeForSender))
        return NetworkError("Network.Instantiate was ignored because player %d may not use its view IDs.", sender.id);
    ExecuteInstantiate(call, order, sender.id);
}

Object* NetworkManager::FindPrefab(const InstantiateCall& order) const {
    const auto entry = m_AssetToPrefab.find(order.asset);
    GameObject* prefab = entry == m_AssetToPrefab.end() ? nullptr : entry->second.Get();
    if (entry == m_AssetToPrefab.end())
        NetworkError(
            "Network.Instantiate on the receiving client failed because the asset couldn't be found in the project");
    else if (!prefab)
        NetworkError("Network.Instantiate sent component but found asset is not a prefab.");
    else if (order.componentIndex == kWholeGameObject)
        return prefab;
    else if (order.componentIndex < prefab->GetComponentCount())
        return prefab->GetComponentAtIndex(order.componentIndex);
    else
        NetworkError("Network.Instantiate component index is out of bounds.");
    return nullptr;
}

Object* NetworkManager::ExecuteInstantiate(const RemoteCallMessage& call, const InstantiateCall& order,
                                           NetworkPlayer sender) {
    Object* prefab = FindPrefab(order);
    if (!prefab) return nullptr;
    // The others must have the copy before its scripts call them through it.
    CallOrigin origin = {sender, order.group};
    if (!order.viewIDs.empty() && GetGameObjectOf(*prefab)->GetComponent<NetworkView>())
        origin.rootViewID = order.viewIDs.front();
    if (!RelayRPC(call, RPCMode::AllBuffered, origin)) return nullptr;

    const KeepDeletedObjects keep;
    const WorldPose pose = {order.pose.position, NormalizeSafe(order.pose.rotation)};
    ObjectCopy copy(*prefab, &pose);
    AssignViewIDs(*GetGameObjectOf(copy.GetObject()), order.viewIDs);
    Object* object = copy.Awake();
    if (!object) return nullptr;
    const int instanceID = object->GetInstanceID();
    SendNetworkInstantiate(*GetGameObjectOf(*object), MakeInfo(call.timestamp, sender, {}));
    return Object::LookUpInstanceID(instanceID);
}

void NetworkManager::Destroy(const NetworkViewID& id) {
    if (!CheckIsInSession("Network.Destroy")) return;
    BitWriter body;
    id.Write(body);
    ExecuteDestroy({std::string(kDestroyRPC), body.GetReader(), {}}, GetOwnPlayer());
}

void NetworkManager::ExecuteDestroy(const RemoteCallMessage& call, NetworkPlayer sender) {
    BitReader body = call.body;
    const NetworkViewID id = NetworkViewID::Read(body);
    NetworkLog("Network destroying view ID '%s'", id);
    const NetworkView* view = FindView(id);
    if (!view)
        return NetworkError(
            "Couldn't perform remote Network.Destroy because the network view '%s' could not be located.", id);
    const bool isByServer = IsServer() == (sender == GetOwnPlayer());
    if (!isByServer && view->GetOwner() != sender)
        return NetworkError("Network.Destroy of view '%s' was ignored because player %d doesn't own it.", id, sender);

    SendRPCToPlayers(call, sender, view->GetGroup());
    // Those who join later are not to make what is gone, nor to call it.
    GameObject& gameObject = *view->GetGameObject();
    for (const NetworkView* ending : CollectComponents<NetworkView>(gameObject))
        if (const NetworkViewID& endingID = ending->GetViewID(); endingID.IsAssigned())
            m_Session.bufferedCalls.Remove(
                [&](const BufferedRPC& kept) { return kept.viewID == endingID || kept.rootViewID == endingID; });
    ScriptDestroyObject(gameObject);
}

} // namespace Nuvak
