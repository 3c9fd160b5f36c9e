#pragma once

#include "NuvakEngine/Network.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Network/TestPeers.h"

#include <gmock/gmock.h>

namespace Nuvak {
inline namespace Tests {

/// What the scripts of the level have been told, in order: "connected 1", "say Hello by 0", ...
inline std::vector<std::string> g_Heard;
/// What a script does when it hears that the session is over.
inline std::function<void()> g_OnLeft;

/// The player, in a level of things with views:
///
///     Talker   scene ID 1   a script with remote methods, whose score is observed
///     Mover    2            its transform
///     Drifter  3            its transform, unreliably
///     Body     4            its rigid body
///     Figure   5            its animation, with the clip "Wave"
///
/// The prefab Ball, of GUID 7, has a Talker and a view of its transform; its child has another view.
class NetworkFixture : public PlayerFixture {
protected:
    static constexpr NetworkViewID kTalker = {0, 1, NetworkViewID::Type::Scene};
    static constexpr NetworkViewID kMover = {0, 2, NetworkViewID::Type::Scene};

    NetworkFixture();
    ~NetworkFixture() override;

    /// Runs the network without frames, on a clock that is no faster than the real one.
    [[nodiscard]] static bool WaitUntil(const std::function<bool()>& isDone);
    [[nodiscard]] static bool WaitToHear(const std::string& text);
    bool WasReported(const std::string& part) const;

    template <class T> static T& Find(std::string_view name) { return *Script::GetComponent<T>(FindGameObject(name)); }
    static Ref<GameObject> GetBallPrefab();
    static size_t CountBalls();

    /// Makes the player a server.
    static SystemAddress Serve(int maxConnections = 4);
    /// Has the peer connect to the player.
    static void Call(TestPeer& peer);
    /// And become a player, with the IDs from the answer on.
    static NetworkViewID Join(TestPeer& peer);
    /// Makes the player client 1 of the peer, with the IDs from 50 to 149.
    static void JoinServer(TestPeer& server);

    /// To the player.
    static void Send(TestPeer& peer, const BitWriter& message) { peer.Send(message, Loopback(Network::GetPort())); }
    /// Waits until the player has handled all that the peer has sent, and the peer has all that came of it.
    void Settle(TestPeer& peer);

    // Messages, as a peer that isn't the engine writes them.
    static BitWriter MakeMessage(MessageID id, std::initializer_list<uint32_t> words = {});
    static BitWriter MakeCall(std::string_view name, const BitWriter& body);
    static BitWriter MakeSay(const NetworkViewID& view, RPCMode mode, std::string_view text,
                             int relayTarget = kNoPlayer);
    static BitWriter MakeInstantiate(std::initializer_list<uint32_t> ids, std::optional<uint32_t> count = {});
    static BitWriter MakeDestroy(const NetworkViewID& view);
    static BitWriter MakeRemoveRPCs(NetworkPlayer player);
    /// Of a transform at (x, 0, 0), delta compressed.
    static BitWriter MakeState(const NetworkViewID& view, float x, MessageID id = kMessageInitialState);
    static BitWriter MakeRelayed(SystemAddress client, const BitWriter& message);

    ReportedMessages m_Reported;

private:
    std::optional<DataFolder> m_Folder;
};

} // namespace Tests
} // namespace Nuvak
