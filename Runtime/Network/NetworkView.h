// Makes a game object the same thing on all peers. Its owner sends the state of one observed component at the send
// rate, through the server to all others, and everybody can call methods of the scripts beside it (see RemoteMethod.h).
//
//     - NetworkView: {m_Observed: ".:Rigidbody", m_ViewID: {m_ID: 1, m_Type: Scene}}
//
// A view in a prefab has no ID; Network::Instantiate gives its copies theirs.
//
// An observed transform jumps from state to state. For something that moves smoothly, observe a script that shows where
// it was a quarter of a second ago, and have it sent every time (m_StateSynchronization: Unreliable). That is time for
// two sends and two lines of 50 ms; slower lines need more. The server passes on what it got, not what it shows, and
// says how old that is:
//
//     void Runner::OnSerializeNetworkView(BitStream& stream, const NetworkMessageInfo& info) {
//         if (GetComponent<NetworkView>()->IsMine()) Newest = {Network::GetTime(), GetTransform().GetPosition()};
//         auto age = static_cast<float>(Network::GetTime() - Newest.Time);
//         stream.Serialize(Newest.Place);
//         stream.Serialize(age);
//         if (stream.IsWriting()) return;
//         Newest.Time = info.timestamp - age;
//         if (States.empty() || Newest.Time > States.back().Time + 0.01) States.push_back(Newest);
//     }
//     void Runner::Update() {
//         if (GetComponent<NetworkView>()->IsMine()) return Run();
//         const double time = Network::GetTime() - 0.25;
//         while (States.size() > 2 && States[1].Time < time) States.pop_front();
//         if (States.size() < 2) return;
//         const auto part = static_cast<float>((time - States[0].Time) / (States[1].Time - States[0].Time));
//         GetTransform().SetPosition(Lerp(States[0].Place, States[1].Place, std::clamp(part, 0.0f, 1.0f)));
//     }
//
// Where players push the same things, let the server move all bodies, and have the others send it their keys. Remote
// calls would all wait for a lost one; an unreliable state doesn't. Each player makes his own Prefabs/Hand by
// Network::Instantiate, with `NetworkView: {m_Observed: ".:Hand", m_StateSynchronization: Unreliable}` and this script:
//
//     void Hand::Update() { if (GetComponent<NetworkView>()->IsMine()) Push = Input::GetAxis("Horizontal"); }
//     void Hand::OnSerializeNetworkView(BitStream& stream, const NetworkMessageInfo&) { stream.Serialize(Push); }
//     void Hand::FixedUpdate() { if (Network::IsServer()) Cart->AddForce({Push * 20, 0, 0}); }
//
// The server's bodies want `m_Interpolate: Interpolate`, or their speed flickers on all screens. And a player who sees
// his own cart late, like the others, waits for 0.3 to 0.5 s until it answers a key. With its speed in the state too,
// he can see it where it must be by now:
//
//     void Runner::ShowNow() {
//         const auto age = static_cast<float>(Network::GetTime() - Newest.Time);
//         const Vector3 now = Newest.Place + Newest.Speed * age;
//         const Vector3 shown = GetTransform().GetPosition() + Newest.Speed * Time::GetDeltaTime();
//         GetTransform().SetPosition(Lerp(shown, now, 0.2f));
//     }
//
// What a player has made stays when he leaves, and when the session ends. To go with him, it needs:
//
//     void Hand::OnPlayerDisconnected(int player) {
//         const auto view = GetComponent<NetworkView>();
//         if (view->GetOwner() == player) Network::Destroy(view->GetViewID());
//     }
//     void Hand::OnDisconnectedFromServer(int) { Destroy(GetGameObject()); }
#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Network/ConnectedPlayer.h"
#include "Runtime/Network/PackedArguments.h"
#include "Runtime/NetworkKit/NetworkMessages.h"

#include <unordered_map>

namespace Nuvak {

enum class NetworkStateSynchronization : int {
    Off,
    ReliableDeltaCompressed, ///< only what has changed, and nothing at rest
    Unreliable,              ///< everything, every time; nothing waits for a lost message
};

/// Who gets a remote call. The server keeps a buffered one for players who join later.
enum class RPCMode { Server = 0, Others = 1, All = 2, OnePlayer = 3, OthersBuffered = 5, AllBuffered = 6 };

/// What all views need while they send, so that a steady pass allocates nothing.
struct StatePass {
    uint64_t time = 0;
    Recipients updated, initial;
    BitWriter message;
    PackedState state;
};

class NetworkView : public Behaviour {
    DECLARE_CLASS(NetworkView, Behaviour)
public:
    const NetworkViewID& GetViewID() const { return m_ViewID; }
    /// The view belongs to whoever allocated the ID from then on.
    void SetViewID(const NetworkViewID& id);
    /// For a client, the server stands for all others. An allocated ID is gone after the session that it is from.
    NetworkPlayer GetOwner() const;
    /// Outside of a session nothing is anybody's.
    bool IsMine() const;

    Checked<Component> GetObserved() const { return m_Observed.Get(); }
    void SetObserved(Component* component) { m_Observed = component; }
    NetworkStateSynchronization GetStateSynchronization() const { return m_StateSynchronization; }
    void SetStateSynchronization(NetworkStateSynchronization synchronization);
    int GetGroup() const { return m_Group; }
    /// From 0 to 31.
    void SetGroup(int group);
    /// A player who is out of scope gets no state. False for one who isn't connected.
    bool SetScope(NetworkPlayer player, bool isInScope);

    /// Calls a method on the peers of the mode; on this one, if it is among them, at once. An error outside of a
    /// session.
    void RPC(std::string_view name, RPCMode mode, const auto&... arguments) {
        SendRPC(name, mode, kNoPlayer, PackArguments(ToArgument(arguments)...));
    }
    void RPC(std::string_view name, NetworkPlayer target, const auto&... arguments) {
        SendRPC(name, RPCMode::OnePlayer, target, PackArguments(ToArgument(arguments)...));
    }

    // For the manager.
    void SendState(StatePass& pass);
    void ReceiveState(MessageID id, BitReader body, const NetworkMessageInfo& info);
    void SendWholeStateTo(size_t playerIndex) { GetPlayerState(playerIndex).hasState = false; }
    void ForgetPlayer(size_t index);
    void ForgetSession();

    void Awake(AwakeMode mode) override;
    void Reset() override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    friend class NetworkViewList;

    struct PlayerState {
        bool isInScope = true;
        bool hasState = false; // the last one that was sent
    };

    void SendRPC(std::string_view name, RPCMode mode, NetworkPlayer target, const PackedArguments& arguments);

    bool IsDeltaCompressed() const {
        return m_StateSynchronization == NetworkStateSynchronization::ReliableDeltaCompressed;
    }
    void ChangeViewID(const NetworkViewID& id);
    PlayerState& GetPlayerState(size_t index);
    void RestartState();
    void AskForWholeState();
    void ChooseRecipients(StatePass& pass);
    void SendStateMessage(StatePass& pass, MessageID id, const Recipients& recipients);

    NetworkStateSynchronization m_StateSynchronization = NetworkStateSynchronization::ReliableDeltaCompressed;
    PPtr<Component> m_Observed;
    NetworkViewID m_ViewID;

    NetworkPlayer m_Owner = kNoPlayer; // of an allocated ID
    int m_Group = 0;
    std::vector<PlayerState> m_Players; // by their indices
    PackedState m_LastSent, m_LastReceived;
    bool m_HasReceivedState = false, m_HasAskedForState = false;

    ListPlace m_EnabledPlace;
    ListNode<NetworkView> m_AwakeNode{*this};
};

/// The manager's views.
class NetworkViewList {
public:
    void AddAwake(NetworkView& view) { m_Awake.push_back(view.m_AwakeNode); }
    List<NetworkView>& GetAwake() { return m_Awake; }

    // An enabled view leaves before its ID changes.
    void AddEnabled(NetworkView& view);
    void RemoveEnabled(NetworkView& view);
    WalkedList<NetworkView*>& GetEnabled() { return m_Enabled; }
    /// Null when no enabled view has the ID.
    NetworkView* Find(const NetworkViewID& id) const;

private:
    struct Hash {
        size_t operator()(const NetworkViewID& id) const { return size_t{id.levelPrefix} << 32 | id.id; }
    };

    List<NetworkView> m_Awake;
    WalkedList<NetworkView*> m_Enabled;
    std::unordered_multimap<NetworkViewID, NetworkView*, Hash> m_ByID;
};

} // namespace Nuvak
