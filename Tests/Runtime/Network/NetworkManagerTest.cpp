#include "NuvakEngine/Application.h"
#include "Runtime/Engine/PlayerPause.h"
#include "Tests/Runtime/Network/NetworkFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<uint8_t> GetBytes(const BitWriter& message) {
    return {message.GetBytes().begin(), message.GetBytes().end()};
}

class NetworkManagerTest : public NetworkFixture {
protected:
    /// What has come about the Mover since the last time, from the ID on.
    std::vector<std::vector<uint8_t>> TakeStatesOfMover(TestPeer& peer) {
        Settle(peer);
        std::vector<std::vector<uint8_t>> states;
        for (const NetworkPacket& packet : std::exchange(peer.inbox, {}))
            if (NetworkMessage message(packet.bytes); message.timestamp && NetworkViewID::Read(message.body) == kMover)
                states.emplace_back(packet.bytes.begin() + 9, packet.bytes.end());
        return states;
    }
    static std::vector<uint8_t> GetInitialState(float x) {
        const std::vector<uint8_t> bytes = GetBytes(MakeState(kMover, x));
        return {bytes.begin() + 9, bytes.end()};
    }
};

} // namespace

TEST_F(NetworkManagerTest, OpensNoSocketUntilItIsUsed) {
    const auto countSockets = [] {
        return std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/fd"), [](const auto& entry) {
            return std::stoi(entry.path().filename()) > 2 && entry.is_socket();
        });
    };
    RunFrames(3);
    const auto idle = countSockets();
    EXPECT_EQ(Network::GetPort(), 0);
    Serve();
    EXPECT_EQ(countSockets(), idle + 1);
    Network::Disconnect();
    Network::Disconnect();
    EXPECT_EQ(countSockets(), idle);
    EXPECT_THAT(g_Heard, ElementsAre("initialized 0", "left 19"));
}

TEST_F(NetworkManagerTest, LetsTheSameScriptsPlayAloneAsAServerWithoutPlaces) {
    NetworkView& talker = Find<NetworkView>("Talker");
    EXPECT_FALSE(talker.IsMine());
    Network::InitializeServer(0, 0);
    EXPECT_TRUE(talker.IsMine());
    g_Heard.clear();
    talker.RPC("Say", RPCMode::All, "hello");
    EXPECT_THAT(g_Heard, ElementsAre("say hello by 0"));
}

TEST_F(NetworkManagerTest, CallsMethodsOnlyWithWhatTheyTake) {
    Serve();
    TestPeer client;
    Join(client);
    g_Heard.clear();
    NetworkView &talker = Find<NetworkView>("Talker"), &mover = Find<NetworkView>("Mover");
    talker.RPC("SetScore", RPCMode::AllBuffered, 1.5f);
    EXPECT_TRUE(WasReported("Sending RPC 'SetScore(float)' failed because it is declared as Talker::SetScore(int)."));
    talker.RPC("Say", RPCMode::AllBuffered);
    EXPECT_TRUE(WasReported("Sending RPC 'Say()' failed because it is declared as Talker::Say(std::string)."));
    mover.RPC("ChangeLevel", RPCMode::OthersBuffered, 0, 1, 2); // the others may have a Talker there
    EXPECT_TRUE(WasReported("Sending RPC 'ChangeLevel(int, int, int)' failed because"));
    mover.RPC("Shout", RPCMode::OthersBuffered, "hello");
    EXPECT_TRUE(WasReported("Sending RPC 'Shout' failed because no script has that RPC"));

    BitWriter tooLong;
    kTalker.Write(tooLong);
    tooLong.WriteBits(static_cast<uint32_t>(RPCMode::AllBuffered), 3);
    tooLong.WriteUInt64(5);
    Send(client, MakeCall("SetScore", tooLong));
    Settle(client);
    EXPECT_TRUE(WasReported("'SetScore' of 'Talker'.\nHere that is Talker::SetScore(int)."));

    EXPECT_EQ(client.Count(kMessageRemoteCall), 0u);
    EXPECT_THAT(GetNetworkManager().GetRPCBuffer().GetCalls(), IsEmpty());
    EXPECT_THAT(g_Heard, IsEmpty());
}

TEST_F(NetworkManagerTest, WelcomesClientsWithIDsThatNeverComeBack) {
    Serve();
    TestPeer first, second;
    Join(first);
    first.Shutdown();
    ASSERT_TRUE(WaitToHear("disconnected 1"));
    Network::SetMinimumViewIDs(101);
    Call(second);
    Send(second, MakeMessage(kMessageClientInit, {1}));
    Settle(second);
    EXPECT_EQ(second.Take(kMessageServerInit)->bytes,
              GetBytes(MakeMessage(kMessageServerInit, {1, 0, 2, 50, 3, 2, 3, 4})));
    EXPECT_EQ(GetNetworkManager().GetPlayers()[0].index, 0u);
}

TEST_F(NetworkManagerTest, SendsChangesAndAllToThoseWhoMissedOne) {
    Serve();
    TestPeer client;
    Join(client);
    Transform& mover = Find<Transform>("Mover");
    EXPECT_THAT(TakeStatesOfMover(client), ElementsAre(GetInitialState(0)));
    mover.SetLocalPosition({5e-6f, 0, 0});
    EXPECT_THAT(TakeStatesOfMover(client), IsEmpty());
    mover.SetLocalPosition({2, 0, 0});
    EXPECT_THAT(TakeStatesOfMover(client), ElementsAre(ElementsAre(127, 0x00, 0x08, 0xA0, 0, 0, 0, 0, 0)));

    const std::function<void(bool)> switches[] = {[](bool isOn) { Find<NetworkView>("Mover").SetScope(1, isOn); },
                                                  [](bool isOn) { Network::SetSendingEnabled(1, 0, isOn); }};
    for (const auto& setSending : switches) {
        setSending(false);
        mover.SetLocalPosition(mover.GetLocalPosition() * 2);
        EXPECT_THAT(TakeStatesOfMover(client), IsEmpty());
        setSending(true);
        EXPECT_THAT(TakeStatesOfMover(client), ElementsAre(GetInitialState(mover.GetLocalPosition().x)));
    }
}

TEST_F(NetworkManagerTest, SendsStatesAtTheRateThatIsSet) {
    Serve();
    TestPeer client;
    Join(client);
    Settle(client);
    for (const float rate : {10.0f, 15.0f, 20.0f, 30.0f}) {
        Network::SetSendRate(rate);
        client.inbox.clear();
        RunFrames(60);
        ASSERT_TRUE(PumpUntil([rounds = 0]() mutable { return ++rounds == 20; }));
        EXPECT_NEAR(client.Count(kMessageStateUpdate), 2 * rate, 1); // of the Drifter
    }
}

TEST_F(NetworkManagerTest, HoldsMessagesAndLeavesOutGroups) {
    Serve();
    TestPeer client;
    Join(client);
    g_Heard.clear();
    Network::SetReceivingEnabled(1, 0, false);
    Send(client, MakeSay(kTalker, RPCMode::AllBuffered, "unheard"));
    Settle(client);
    Network::SetReceivingEnabled(1, 0, true);
    Network::SetMessageQueueRunning(false);
    Send(client, MakeSay(kTalker, RPCMode::Server, "held"));
    ASSERT_TRUE(WaitUntil([rounds = 0]() mutable { return ++rounds == 10; }));
    EXPECT_THAT(g_Heard, IsEmpty());
    EXPECT_THAT(GetNetworkManager().GetRPCBuffer().GetCalls(), IsEmpty());
    Network::SetMessageQueueRunning(true);
    EXPECT_TRUE(WaitToHear("say held by 1"));
}

TEST_F(NetworkManagerTest, LateMessagesOfTheLastLevelFindNoView) {
    Serve();
    TestPeer client;
    Join(client);
    Network::SetLevelPrefix(2);
    Application::LoadLevel(0);
    RunFrames(2);
    g_Heard.clear();
    for (const NetworkViewID& gone : {kMover, NetworkViewID{.id = 77}}) Send(client, MakeState(gone, 1));
    Settle(client);
    EXPECT_FALSE(WasReported("not found")) << "States are always on their way";
    Send(client, MakeSay(kTalker, RPCMode::Server, "stale"));
    Send(client, MakeSay({2, kTalker.id, kTalker.type}, RPCMode::Server, "fresh"));
    Settle(client);
    EXPECT_THAT(g_Heard, ElementsAre("say fresh by 1"));
}

TEST_F(NetworkManagerTest, PlayersMayLeaveAtAnyMoment) {
    Network::SetLogLevel(NetworkLogLevel::Informational);
    Serve();
    TestPeer visitor, talker, listener;
    Call(visitor);
    visitor.Shutdown();
    EXPECT_TRUE(WaitUntil([&] { return WasReported("left while joining"); }));

    Join(talker);
    Join(listener);
    Send(talker, MakeSay(kTalker, RPCMode::Others, "farewell"));
    talker.Flush();
    listener.Shutdown(); // in the same frame
    EXPECT_TRUE(WaitToHear("disconnected 2"));
    for (const char* error : {"???", "Couldn't send"}) EXPECT_FALSE(WasReported(error)) << error;
}

TEST_F(NetworkManagerTest, LetsAClientInOnceWhoHasCalledAgainWhileMessagesWaited) {
    Serve();
    Network::SetMessageQueueRunning(false);
    TestPeer client;
    const int port = client.GetPort();
    for (int call = 0; call < 2; ++call) {
        client.Shutdown();
        ASSERT_TRUE(client.Start(1, port));
        Call(client);
        Send(client, MakeMessage(kMessageClientInit, {1}));
        ASSERT_TRUE(WaitUntil([rounds = 0]() mutable { return ++rounds == 10; }));
    }
    Network::SetMessageQueueRunning(true);
    Settle(client);
    EXPECT_EQ(client.Count(kMessageServerInit), 1u);
    EXPECT_EQ(GetNetworkManager().GetPlayers().size(), 1u);
}

TEST_F(NetworkManagerTest, StatesMayOvertakeTheServersWelcome) {
    Network::SetLogLevel(NetworkLogLevel::Informational);
    TestPeer server;
    Network::Connect("127.0.0.1", server.GetPort());
    ASSERT_TRUE(WaitUntil([&] { return server.Count(kMessageClientInit) > 0; }));
    Send(server, MakeState(kMover, 1));
    EXPECT_TRUE(WaitUntil([&] { return WasReported("overtaken the server init"); }));
    EXPECT_FALSE(WasReported("someone else"));
}

TEST_F(NetworkManagerTest, KeepsForLaterPlayersOnlyWhatStillExists) {
    Serve();
    NetworkView& gone = *Network::Instantiate(GetBallPrefab(), {}, {})->GetComponent<NetworkView>();
    gone.RPC("Say", RPCMode::AllBuffered, "soon gone");
    const Ref<Transform> kept = Network::Instantiate(Ref(GetBallPrefab()->GetComponent<Transform>()), {1, 2, 3}, {}, 5);
    EXPECT_EQ(kept->GetPosition(), Vector3f(1, 2, 3));
    EXPECT_EQ(kept->GetChild(0)->GetComponent<NetworkView>()->GetViewID().id, 4u);
    EXPECT_THAT(g_Heard, ElementsAre("initialized 0", "made 1", "say soon gone by 0", "made 3"));

    const std::vector<BufferedRPC>& calls = GetNetworkManager().GetRPCBuffer().GetCalls();
    Network::Destroy(gone.GetViewID());
    Network::RemoveRPCsInGroup(4);
    EXPECT_EQ(calls.size(), 1u);
    Network::RemoveRPCsInGroup(5);
    EXPECT_THAT(calls, IsEmpty());
}

TEST_F(NetworkManagerTest, AClientAsksForViewIDsBeforeTheyRunOut) {
    TestPeer server;
    JoinServer(server);
    for (uint32_t id = 50; id < 150; ++id) ASSERT_EQ(Network::AllocateViewID().id, id);
    Settle(server);
    EXPECT_EQ(server.Count(kMessageRemoteCall), 2u);
    EXPECT_FALSE(Network::AllocateViewID().IsAssigned());
    BitWriter batch;
    batch.WriteInt(9);
    Send(server, MakeCall(kReceiveBatchRPC, batch));
    Settle(server);
    EXPECT_EQ(Network::AllocateViewID().id, 450u);
}

TEST_F(NetworkManagerTest, TellsWhyItCouldNotJoin) {
    TestPeer full(0), locked;
    TestFacilitator facilitator;
    locked.SetIncomingPassword("secret");
    EXPECT_EQ(Network::Connect("::1", 1), kIncorrectParameters);
    EXPECT_TRUE(WasReported("Found no IPv4 address for '::1' and port 1."));
    Network::Connect("127.0.0.1", full.GetPort());
    EXPECT_TRUE(WaitToHear("failed 18"));
    Network::Connect("127.0.0.1", locked.GetPort(), "guess");
    EXPECT_TRUE(WaitToHear("failed 23"));
    Network::SetFacilitator("127.0.0.1", facilitator.GetPort());
    Network::ConnectByGUID("12345");
    EXPECT_TRUE(WaitToHear("failed 69"));
    GetNetworkManager().ConnectToAny({}, 1, "");
    SleepSeconds(5.1);
    EXPECT_TRUE(WaitToHear("failed -5"));
}

TEST_F(NetworkManagerTest, TellsHowTheWayThroughARouterWasMissed) {
    TestPeer facilitator;
    Network::SetFacilitator("127.0.0.1", facilitator.GetPort());
    const auto answerRequest = [&](MessageID id) {
        ASSERT_TRUE(WaitUntil([&] { return facilitator.Count(kMessageNatRequest) > 0; }));
        const NetworkPacket request = *facilitator.Take(kMessageNatRequest);
        BitWriter answer(id);
        answer.WriteUInt64(NetworkMessage(request.bytes).body.ReadUInt64());
        answer.WriteAddress(Loopback(1)); // where nobody is
        answer.WriteUInt64(5);
        facilitator.Send(answer, request.sender);
    };
    Network::ConnectByGUID("12345");
    answerRequest(kMessageNatTargetLeft);
    EXPECT_TRUE(WaitToHear("failed 71"));
    Network::ConnectByGUID("12345");
    answerRequest(kMessageNatIntroduction);
    EXPECT_TRUE(WaitToHear("failed 73"));
}

TEST_F(NetworkManagerTest, BeginsAnotherSessionInTheMessageOfTheEnd) {
    TestPeer first, second;
    JoinServer(first);
    g_OnLeft = [port = second.GetPort()] { EXPECT_EQ(Network::Connect("127.0.0.1", port), kNoConnectionError); };
    first.Shutdown();
    ASSERT_TRUE(WaitToHear("left 19"));
    ASSERT_TRUE(WaitUntil([&] { return second.Take(kMessageClientInit).has_value(); }));
    Send(second, MakeMessage(kMessageServerInit, {1, 0, 1, 50, 1, 1}));
    ASSERT_TRUE(WaitToHear("joined as 1"));

    const auto serve = [] { Serve(); };
    g_OnLeft = serve;
    Network::Disconnect();
    EXPECT_TRUE(Network::IsServer());
    g_OnLeft = [=] { serve(), g_OnLeft = serve; }; // which doesn't hold up the player's end
}

TEST_F(NetworkManagerTest, TakesNewCopiesWhenItServesAgain) {
    for (size_t count = 1; count <= 2; ++count) {
        Serve();
        TestPeer client;
        const uint32_t id = Join(client).id;
        Send(client, MakeInstantiate({id + 1, id + 2}));
        Settle(client);
        EXPECT_EQ(CountBalls(), count);
        Network::Disconnect();
    }
}

TEST_F(NetworkManagerTest, StaysConnectedWhileTheGameIsPaused) {
    Serve();
    TestPeer client;
    Join(client);
    constexpr double kSilence = 0.3;
    client.SetTimeouts({.silence = kSilence});
    PausePlayer(kPlayerPaused);
    const uint32_t start = NetworkPeer::GetTicks();
    EXPECT_TRUE(PumpUntil([&] { return NetworkPeer::GetTicks() - start > 5 * kSilence * 1000; }, [&] { RunFrames(); }));
    PausePlayer(kPlayerRunning);
    Settle(client);
    EXPECT_EQ(client.Count(kEventConnectionLost), 0u);
}

TEST_F(NetworkManagerTest, GoesBackToTheServicesThatItHasLost) {
    TestPeer facilitator;
    TestMasterServer master;
    const auto isCalled = [&] { return facilitator.Take(kEventIncomingConnection).has_value(); };
    Network::SetLogLevel(NetworkLogLevel::Informational);
    Network::SetFacilitator("127.0.0.1", facilitator.GetPort());
    MasterServer::SetAddress("127.0.0.1", master.GetPort());
    Network::InitializeServer(4, 0, true);
    MasterServer::RegisterHost("Race", "Hilltop");
    ASSERT_TRUE(WaitUntil(isCalled) && WaitToHear("master event 3"));

    facilitator.isAsleep = master.isAsleep = true;
    Network::SetTimeouts({.silence = 0.3});
    EXPECT_TRUE(WaitUntil([&] {
        return WasReported("Connection lost to NAT facilitator, reconnecting.") &&
               WasReported("Lost connection to master server, reconnecting and resending host info");
    }));
    facilitator.isAsleep = master.isAsleep = false;
    Network::SetTimeouts(kPatience);
    EXPECT_TRUE(WaitUntil(isCalled));
    EXPECT_TRUE(WaitToHear("master event 3"));
}

TEST_F(NetworkManagerTest, TestsItsConnection) {
    using enum ConnectionTestStatus;
    TestPeer server, otherAddress;
    Network::SetTestServer("127.0.0.1", server.GetPort());
    const auto await = [&](MessageID id) {
        EXPECT_TRUE(WaitUntil([&] { return server.Count(id) > 0; }));
        return server.Take(id).value();
    };
    const auto awaitStatus = [] {
        EXPECT_TRUE(WaitUntil([] { return Network::GetConnectionTestStatus() != Undetermined; }));
        return Network::GetConnectionTestStatus();
    };
    for (const auto& [code, status] : {std::pair(1, FullConeNAT), {4, SymmetricNAT}, {5, Error}}) {
        Network::TestConnectionNAT();
        const NetworkPacket request = await(kMessageNatTypeRequest);
        otherAddress.SendDatagram({request.sender, Datagram::kProbe, NetworkMessage(request.bytes).body.ReadUInt64()});
        const NetworkPacket report = await(kMessageNatProbeHeard);
        EXPECT_EQ(NetworkMessage(report.bytes).body.ReadAddress(), otherAddress.GetAddress());
        BitWriter verdict(kMessageNatType);
        verdict.WriteByte(static_cast<uint8_t>(code));
        server.Send(verdict, request.sender);
        EXPECT_EQ(awaitStatus(), status);
    }

    const SystemAddress address = Serve();
    Network::TestConnection();
    EXPECT_EQ(await(kMessageTestPort).bytes, GetBytes(MakeMessage(kMessageTestPort, {address.port})));
    server.Connect(address);
    EXPECT_EQ(awaitStatus(), PortIsReachable);
    Network::TestConnection();
    SleepSeconds(10.1);
    EXPECT_EQ(awaitStatus(), Error);
}

TEST_F(NetworkManagerTest, KeepsItsRowAtTheMasterServerUpToDate) {
    TestMasterServer master, successor;
    MasterServer::SetAddress("127.0.0.1", master.GetPort());
    MasterServer::RegisterHost("", "Hilltop");
    MasterServer::RegisterHost("Race", "");
    MasterServer::RegisterHost("Race", "Hilltop");
    EXPECT_THAT(g_Heard, ElementsAre("master event 0", "master event 1", "master event 2"));

    const SystemAddress address = Serve();
    MasterServer::RegisterHost("Race", "Hilltop", "All welcome");
    ASSERT_TRUE(WaitToHear("master event 3"));
    MasterServer::RegisterHost("Race", "Too soon");
    SleepSeconds(11); // nothing has changed
    TestPeer client;
    Join(client);
    SleepSeconds(11);
    ASSERT_TRUE(WaitUntil([&] { return master.updateCount == 2; }));

    master.rows[1] = {"Race", {1, 2}};
    MasterServer::RequestHostList("Race");
    ASSERT_TRUE(WaitToHear("master event 4"));
    EXPECT_TRUE(WasReported("Received malformed data in the host list"));
    EXPECT_THAT(MasterServer::PollHostList(),
                ElementsAre(testing::FieldsAre(false, "Race", "Hilltop", 2, 5, ElementsAre("127.0.0.1"), address.port,
                                               false, "All welcome", Network::GetGUID())));

    BitWriter redirection(kMessageRedirection);
    redirection.WriteAddress(successor.GetAddress());
    redirection.WriteAddress(Loopback(1));
    master.Send(redirection, address);
    ASSERT_TRUE(WaitToHear("master event 3"));
    EXPECT_EQ(successor.rows.size(), 1u);
    MasterServer::UnregisterHost();
    EXPECT_TRUE(WaitUntil([&] { return successor.rows.empty(); }));
}
