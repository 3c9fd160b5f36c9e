#include "Tests/Runtime/Network/NetworkFixture.h"

#include "NuvakEngine/Application.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/TestScripts.h"

namespace {

void Hear(const char* what, int number) { g_Heard.push_back(FormatString("%s %d", what, number)); }

class SessionWatcher : public Script {
public:
    Ref<GameObject> Ball;
    SCRIPT_FIELDS(Ball)

    void OnServerInitialized(int result) { Hear("initialized", result); }
    void OnPlayerConnected(int player) { Hear("connected", player); }
    void OnPlayerDisconnected(int player) { Hear("disconnected", player); }
    void OnConnectedToServer() { Hear("joined as", Network::GetPlayer()); }
    void OnDisconnectedFromServer(int reason) {
        Hear("left", reason);
        if (const auto react = std::exchange(g_OnLeft, {})) react();
    }
    void OnFailedToConnect(int reason) { Hear("failed", reason); }
    void OnLevelWasLoaded(int) { Network::SetMessageQueueRunning(true); }
    void OnMasterServerEvent(int event) { Hear("master event", event); }
    void OnFailedToConnectToMasterServer(int reason) { Hear("master failed", reason); }
    void OnDisconnectedFromMasterServer(int reason) { Hear("master left", reason); }
};

class Talker : public Script {
public:
    int Score = 0;

    void Awake() { m_FirstID = GetComponent<NetworkView>()->GetViewID(); }
    void OnNetworkInstantiate(const NetworkMessageInfo&) { Hear("made", static_cast<int>(m_FirstID.id)); }
    void OnSerializeNetworkView(BitStream& stream, const NetworkMessageInfo&) {
        const int before = Score;
        stream.Serialize(Score);
        if (Score != before) Hear("score", Score);
    }

    void Say(const std::string& text, const NetworkMessageInfo& info) {
        g_Heard.push_back(FormatString("say %s by %d", text.c_str(), info.sender));
    }
    void SetScore(int score) { Score = score; }
    void ChangeLevel(int level, int prefix) {
        Network::SetMessageQueueRunning(false);
        Network::SetLevelPrefix(prefix);
        Application::LoadLevel(level);
    }
    Coroutine Everything(bool flag, int number, float fraction, std::string text, NetworkPlayer player,
                         NetworkViewID id, Vector3f place, Quaternionf turn, NetworkMessageInfo info,
                         std::vector<uint8_t> bytes) {
        co_yield nullptr;
        const bool isOfOurClock = std::abs(Network::GetTime() - info.timestamp) < 2000;
        g_Heard.push_back(FormatString("%d %d %g %s %d (%s) %g %g (%s) %d %zu:%d", flag, number, fraction, text.c_str(),
                                       player, id.ToString().c_str(), place.z, turn.y, info.viewID.ToString().c_str(),
                                       isOfOurClock, bytes.size(), bytes.empty() ? 0 : bytes.back()));
    }

private:
    NetworkViewID m_FirstID;
};

constexpr std::string_view kContent = R"(
BuildSettings: {levels: [Levels/Field]}
PlayerSettings: {defaultScreenWidth: 64, defaultScreenHeight: 64}
NetworkManager:
  m_Sendrate: 1000
  m_AssetToPrefab: [{first: {"data[0]": 7}, second: Prefabs/Ball}]
--- # Prefabs/Ball
Ball:
  components:
    - NetworkView: {m_Observed: ".:Transform"}
    - Talker: {}
  children:
    - Spot: {components: [NetworkView: {m_StateSynchronization: Off}]}
--- # Levels/Field
objects:
  - Watcher: {components: [SessionWatcher: {Ball: Prefabs/Ball}]}
  - Talker:
      components:
        - Talker: {}
        - NetworkView: {m_Observed: ".:Talker", m_ViewID: {m_ID: 1, m_Type: Scene}}
  - Mover:
      components:
        - NetworkView: {m_Observed: ".:Transform", m_ViewID: {m_ID: 2, m_Type: Scene}}
  - Drifter:
      components:
        - NetworkView: {m_Observed: ".:Transform", m_ViewID: {m_ID: 3, m_Type: Scene}, m_StateSynchronization: Unreliable}
  - Body:
      components:
        - Rigidbody: {m_UseGravity: false, m_Drag: 4}
        - NetworkView: {m_Observed: ".:Rigidbody", m_ViewID: {m_ID: 4, m_Type: Scene}}
  - Figure:
      components:
        - Animation: {m_Animation: Animations/Wave, m_Animations: [Animations/Wave], m_PlayAutomatically: false}
        - NetworkView: {m_Observed: ".:Animation", m_ViewID: {m_ID: 5, m_Type: Scene}}
)";

constexpr const char* kWave = "wrap: ClampForever\ncurves: {.: {position: {0: [0, 0, 0], 0.5: [3, 0, 0]}}}";

} // namespace

IMPLEMENT_SCRIPT(SessionWatcher)
IMPLEMENT_SCRIPT(Talker, CalledRemotely<&Talker::Say>, CalledRemotely<&Talker::SetScore>,
                 CalledRemotely<&Talker::ChangeLevel>, CalledRemotely<&Talker::Everything>)

NetworkFixture::NetworkFixture() {
    RegisterTestScripts<SessionWatcher, Talker>();
    g_Heard.clear();
    StartPlayer(m_Folder.emplace(kContent, std::initializer_list<std::string_view>{},
                                 std::map<std::string, std::string>{{"Animations/Wave.clip", kWave}}));
    RunFrames(1);
    Network::SetTimeouts(kPatience);
    SetConsoleOutputStream(nullptr); // most of these tests provoke errors
}

NetworkFixture::~NetworkFixture() {
    SetConsoleOutputStream(stdout);
    if (HasFailure())
        for (const std::string& message : m_Reported.messages) std::puts(message.c_str());
    Network::Disconnect(0);
    StopPlayer();
}

bool NetworkFixture::WaitUntil(const std::function<bool()>& isDone) {
    return PumpUntil(isDone, [] {
        SleepSeconds(0.0011);
        GetNetworkManager().NetworkUpdate();
        GetMasterServerInterface().NetworkUpdate();
    });
}

bool NetworkFixture::WaitToHear(const std::string& text) {
    return WaitUntil([&] { return std::erase(g_Heard, text) > 0; });
}

bool NetworkFixture::WasReported(const std::string& part) const {
    return std::ranges::any_of(m_Reported.messages,
                               [&](const std::string& line) { return line.find(part) != line.npos; });
}

Ref<GameObject> NetworkFixture::GetBallPrefab() { return Find<SessionWatcher>("Watcher").Ball; }

size_t NetworkFixture::CountBalls() {
    const auto isBall = [](const NetworkView& view) {
        return view.IsRegistered() && view.GetName().starts_with("Ball");
    };
    return FindInstanceIDs<NetworkView>(isBall).size();
}

SystemAddress NetworkFixture::Serve(int maxConnections) {
    EXPECT_EQ(Network::InitializeServer(maxConnections, 0), kNoConnectionError);
    return Loopback(Network::GetPort());
}

void NetworkFixture::Call(TestPeer& peer) {
    peer.Connect(Loopback(Network::GetPort()));
    EXPECT_TRUE(WaitUntil([&] { return peer.Take(kEventConnectionAccepted).has_value(); }));
}

NetworkViewID NetworkFixture::Join(TestPeer& peer) {
    Call(peer);
    Send(peer, MakeMessage(kMessageClientInit, {1}));
    if (!WaitUntil([&] { return peer.Count(kMessageServerInit) > 0; })) throw std::runtime_error("Not let in");
    const NetworkPacket init = *peer.Take(kMessageServerInit);
    return {.id = BitReader(ByteSpan(init.bytes).subspan(21)).ReadUInt32() * 50};
}

void NetworkFixture::JoinServer(TestPeer& server) {
    Network::Connect("127.0.0.1", server.GetPort());
    ASSERT_TRUE(WaitUntil([&] { return server.Take(kMessageClientInit).has_value(); }));
    Send(server, MakeMessage(kMessageServerInit, {1, 0, 1, 50, 2, 1, 2}));
    ASSERT_TRUE(WaitToHear("joined as 1"));
}

void NetworkFixture::Settle(TestPeer& peer) {
    constexpr MessageID kUnknown{250};
    const std::string address = peer.GetAddress().ToString();
    const auto isEcho = [&](const std::string& line) {
        return line == "Unhandled message 250 from " + address || line.ends_with("(" + address + ") 250");
    };
    std::erase_if(m_Reported.messages, isEcho);
    Send(peer, BitWriter(kUnknown));
    ASSERT_TRUE(WaitUntil([&] { return std::erase_if(m_Reported.messages, isEcho) > 0; }));
    GetNetworkManager().GetPeer().Send(BitWriter(kUnknown), peer.GetAddress());
    ASSERT_TRUE(WaitUntil([&] { return peer.Take(kUnknown).has_value(); }));
}

BitWriter NetworkFixture::MakeMessage(MessageID id, std::initializer_list<uint32_t> words) {
    BitWriter message(id);
    for (const uint32_t word : words) message.WriteUInt32(word);
    return message;
}

BitWriter NetworkFixture::MakeCall(std::string_view name, const BitWriter& body) {
    return RemoteCallMessage{std::string(name), body.GetReader(), GetNetworkTime()}.Write();
}

BitWriter NetworkFixture::MakeSay(const NetworkViewID& view, RPCMode mode, std::string_view text, int relayTarget) {
    BitWriter body;
    view.Write(body);
    body.WriteBits(static_cast<uint32_t>(mode), 3);
    if (mode == RPCMode::OnePlayer) body.WriteBit(relayTarget != kNoPlayer);
    if (relayTarget != kNoPlayer) body.WriteInt(relayTarget);
    body.WriteText(text);
    return MakeCall("Say", body);
}

BitWriter NetworkFixture::MakeInstantiate(std::initializer_list<uint32_t> ids, std::optional<uint32_t> count) {
    BitWriter body;
    for (const uint32_t word : {0, 7, 0, 0, 0}) body.WriteUInt32(word);
    body.WriteByte(255);
    for (const float value : {0, 0, 0, 0, 0, 0, 1}) body.WriteFloat(value);
    body.WriteInt(count.value_or(ids.size()));
    for (const uint32_t id : ids) NetworkViewID{.id = id}.Write(body);
    return MakeCall("__RPCNetworkInstantiate", body);
}

BitWriter NetworkFixture::MakeDestroy(const NetworkViewID& view) {
    BitWriter body;
    view.Write(body);
    return MakeCall("__RPCNetworkDestroy", body);
}

BitWriter NetworkFixture::MakeRemoveRPCs(NetworkPlayer player) {
    BitWriter message = MakeMessage(kMessageRemoveRPCs, {static_cast<uint32_t>(player)});
    NetworkViewID().Write(message);
    message.WriteUInt32(kAllGroups);
    return message;
}

BitWriter NetworkFixture::MakeState(const NetworkViewID& view, float x, MessageID id) {
    BitWriter message;
    WriteTimestamp(message, GetNetworkTime());
    message.WriteByte(id);
    view.Write(message);
    for (const float value : {x, 0.f, 0.f, 0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 1.f}) {
        message.WriteBit(value != 0);
        if (value != 0) message.WriteFloat(value);
    }
    return message;
}

BitWriter NetworkFixture::MakeRelayed(SystemAddress client, const BitWriter& message) {
    BitWriter relayed(kMessageRelayFromClient);
    relayed.WriteAddress(client);
    relayed.Append(message.GetReader());
    return relayed;
}
