// Peers that say what they have no right to, and peers that say anything at all.
#include "Tests/AllocatedBytes.h"
#include "Tests/Damage.h"
#include "Tests/Runtime/Network/NetworkFixture.h"
#include "Tests/Runtime/NetworkKit/TestLine.h"

#include <random>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The player is the server of an honest client 1, who has a ball, and of a hostile client 2. A stranger is connected.
class HostileClient : public NetworkFixture {
protected:
    HostileClient() {
        Network::SetProxy("127.0.0.1", m_Proxy.GetPort());
        Network::SetUseProxy(true);
        Serve(3);
        m_Ball = Join(m_Honest);
        m_Ball.id += 1;
        m_HostileID = Join(m_Hostile).id;
        Call(m_Stranger);
        Send(m_Honest, MakeInstantiate({m_Ball.id, m_Ball.id + 1}));
        Settle(m_Honest);
        EXPECT_TRUE(WaitUntil([&] { return m_Proxy.Count(kMessageProxyServerInit) > 0; }));
        g_Heard.clear();
    }

    void Try(TestPeer& peer, const BitWriter& message) {
        Send(peer, message);
        Settle(peer);
    }
    static size_t CountBuffered() { return GetNetworkManager().GetRPCBuffer().GetCalls().size(); }
    float GetBallX() const { return Network::FindView(m_Ball)->GetComponent<Transform>()->GetPosition().x; }
    void ExpectNothingHasHappened() {
        Settle(m_Honest);
        EXPECT_THAT(g_Heard, IsEmpty());
        EXPECT_THAT(Network::GetConnections(), ElementsAre(1, 2));
        EXPECT_EQ(m_Honest.Count(kMessageRemoteCall), 0u);
        EXPECT_EQ(CountBalls(), 1u);
        EXPECT_EQ(CountBuffered(), 1u);
        EXPECT_EQ(GetBallX(), 0);
    }

    TestPeer m_Proxy, m_Honest, m_Hostile, m_Stranger;
    NetworkViewID m_Ball;
    uint32_t m_HostileID;
};

class HostileServer : public NetworkFixture {
protected:
    TestPeer m_Server;
};

} // namespace

TEST_F(HostileClient, CannotFakeEvents) {
    for (const uint8_t event : {14, 15, 17, 19, 20, 23, 28, 69, 73, 74}) {
        BitWriter stamped;
        WriteTimestamp(stamped, 0);
        stamped.WriteBytes(std::array<uint8_t, 2>{event, 1});
        Try(m_Hostile, stamped);
        Try(m_Hostile, MakeMessage(MessageID{event}, {~0u}));
    }
    ExpectNothingHasHappened();
}

TEST_F(HostileClient, CannotPlayTheServerOrTheProxy) {
    Try(m_Hostile, MakeMessage(kMessageServerInit, {1, 2, 9, 50, 0}));
    Try(m_Hostile, MakeMessage(kMessageProxyServerInit, {1, ~0u}));
    Try(m_Hostile, MakeRelayed(Loopback(1), MakeMessage(kMessageClientInit, {1})));
    Try(m_Hostile, MakeRelayed(m_Honest.GetAddress(), BitWriter(kEventDisconnected)));
    // Nor can the proxy speak for those who don't come through it.
    Try(m_Proxy, MakeRelayed(m_Honest.GetAddress(), MakeDestroy(m_Ball)));
    EXPECT_TRUE(Network::IsServer());
    ExpectNothingHasHappened();
}

TEST_F(HostileClient, IsOnePlayerAtMost) {
    Try(m_Hostile, MakeMessage(kMessageClientInit, {1}));
    Try(m_Proxy, MakeMessage(kMessageClientInit, {1})); // it was never asked for a password
    ExpectNothingHasHappened();
    for (int port = 1; port < 5; ++port)
        Try(m_Proxy, MakeRelayed(Loopback(port), MakeMessage(kMessageClientInit, {1})));
    EXPECT_THAT(Network::GetConnections(), ElementsAre(1, 2, 3));
}

TEST_F(HostileClient, CannotTouchWhatOthersOwn) {
    for (TestPeer* peer : {&m_Hostile, &m_Stranger}) {
        for (const NetworkViewID& view : {m_Ball, kMover, NetworkViewID{.id = 9999}}) {
            Try(*peer, MakeState(view, 5));
            Try(*peer, MakeDestroy(view));
        }
        Try(*peer, MakeInstantiate({m_HostileID, m_Ball.id + 5}));
        Try(*peer, MakeRemoveRPCs(1));
        Try(*peer, MakeRemoveRPCs(kNoPlayer));
    }
    Try(m_Stranger, MakeSay(kTalker, RPCMode::All, "spam"));
    Try(m_Stranger, MakeSay(kTalker, RPCMode::OnePlayer, "spam", 1));
    EXPECT_EQ(Find<Transform>("Mover").GetPosition().x, 0);
    ExpectNothingHasHappened();

    Try(m_Honest, MakeState(m_Ball, 5));
    Try(m_Honest, MakeRemoveRPCs(kNoPlayer));
    EXPECT_EQ(GetBallX(), 5);
    EXPECT_EQ(CountBuffered(), 0u);
}

TEST_F(HostileClient, GetsNoMemoryForLengthsAndNoRoomForBadNumbers) {
    const NoHugeAllocations modest;
    Try(m_Hostile, MakeInstantiate({m_HostileID, m_HostileID + 1}, ~0u));
    BitWriter body;
    kTalker.Write(body);
    body.WriteBits(static_cast<uint32_t>(RPCMode::AllBuffered), 3);
    body.WriteBytes(std::array<uint8_t, 44>{}); // all before the array, but for its flag
    body.WriteBit(false);
    body.WriteUInt32(~0u);
    Try(m_Hostile, MakeCall("Everything", body));
    EXPECT_TRUE(WasReported("the parameters didn't match"));
    for (const float x : {NAN, INFINITY, 1e30f}) Try(m_Honest, MakeState(m_Ball, x));
    ExpectNothingHasHappened();
}

TEST_F(HostileClient, HasALimitOfViewIDsAndOfBufferedCalls) {
    const BitWriter request = MakeCall(kRequestBatchRPC, {});
    for (int i = 0; i < ViewIDAllocator::kMostBatchesOfClient; ++i) Send(m_Hostile, request);
    Settle(m_Hostile);
    EXPECT_EQ(GetNetworkManager().FindPlayer(2)->batchCount, ViewIDAllocator::kMostBatchesOfClient);

    RPCBuffer buffer;
    BufferedRPC call = {{.sender = 2, .group = 0}, std::string(100'000, 'x'), {}};
    for (int i = 0; i < 100; ++i) buffer.Add(call);
    EXPECT_EQ(buffer.Remove([](const BufferedRPC&) { return true; }), 20u);
    EXPECT_TRUE(buffer.Add(call));
}

TEST_F(HostileServer, IsBelievedOnlyAsAServerAndOnlyOnce) {
    Network::Connect("127.0.0.1", m_Server.GetPort());
    ASSERT_TRUE(WaitUntil([&] { return m_Server.Count(kMessageClientInit) > 0; }));
    TestPeer stranger;
    stranger.Connect(Loopback(Network::GetPort()));
    ASSERT_TRUE(PumpUntil([&] { return stranger.Count(kEventConnectionAccepted) > 0; },
                          [] { GetNetworkManager().GetPeer().Update(); }));
    Send(stranger, MakeMessage(kMessageServerInit, {1, 0, 7, 50, 0}));
    ASSERT_TRUE(
        PumpUntil([rounds = 0]() mutable { return ++rounds == 5; }, [] { GetNetworkManager().GetPeer().Update(); }));

    Send(m_Server, MakeMessage(kMessageServerInit, {1, 0, 5, 0, 0}));
    Send(m_Server, MakeMessage(kMessageServerInit, {1, 0, 6, 50, ~0u}));
    Send(m_Server, MakeMessage(kMessageServerInit, {1, 0, 1, 50, 1, 1}));
    Send(m_Server, MakeMessage(kMessageServerInit, {1, 0, 2, 50, 1, 1}));
    Send(m_Server, MakeMessage(kMessageClientInit, {1}));
    Send(m_Server, MakeRemoveRPCs(kNoPlayer));
    Send(m_Server, MakeSay(kTalker, RPCMode::OnePlayer, "echo", 0));
    Settle(m_Server);
    EXPECT_THAT(g_Heard, ElementsAre("joined as 1"));
    EXPECT_THAT(Network::GetConnections(), ElementsAre(0));
    EXPECT_EQ(m_Server.Count(kMessageRemoveRPCs) + m_Server.Count(kMessageRemoteCall), 0u);
}

TEST_F(HostileServer, IsCalledOnlyIfItWasPinged) {
    const std::string hosts[] = {"127.0.0.1"};
    TestLine silent(1, {.loss = 1});
    GetNetworkManager().ConnectToAny(hosts, silent.GetPort(), "secret");
    ASSERT_TRUE(WaitUntil([&] { return !silent.GetHeard().empty(); }));
    const std::string ping = silent.GetHeard();
    const uint64_t token = BitReader(AsBytes(ping).last(8)).ReadUInt64();
    m_Server.SendDatagram({Loopback(Network::GetPort()), Datagram::kPong, token});
    ASSERT_TRUE(WaitUntil([rounds = 0]() mutable { return ++rounds == 10; }));
    EXPECT_FALSE(WasReported("Received pong"));

    GetNetworkManager().ConnectToAny(hosts, m_Server.GetPort(), "secret");
    EXPECT_TRUE(WaitUntil([&] { return m_Server.Count(kMessageClientInit) > 0; }));
}

TEST_F(HostileServer, ThatThrowsAClientOutGetsWholeStatesAfterwards) {
    for (int session = 0; session < 2; ++session) {
        JoinServer(m_Server);
        Find<NetworkView>("Mover").SetViewID(Network::AllocateViewID());
        Settle(m_Server);
        EXPECT_TRUE(m_Server.Take(kMessageInitialState));
        m_Server.CloseConnection(Loopback(Network::GetPort()));
        ASSERT_TRUE(WaitToHear("left 19"));
        EXPECT_FALSE(Find<NetworkView>("Mover").IsMine());
    }
}

// Damaged and random messages

namespace {

class Fuzzer {
public:
    explicit Fuzzer(std::vector<BitWriter> samples) : m_Samples(std::move(samples)) {}

    BitWriter Next() {
        const ByteSpan sample = m_Samples[m_Random() % m_Samples.size()].GetBytes();
        std::vector<uint8_t> bytes(sample.begin(), sample.end());
        if (m_Random() % 8 == 0) bytes.resize(1 + m_Random() % (bytes.size() + 20));
        const size_t changes = m_Random() % 8 == 0 ? bytes.size() * 2 : m_Random() % 4;
        for (size_t i = 0; i < changes; ++i) {
            uint8_t& byte = bytes[m_Random() % bytes.size()];
            const uint32_t choices[] = {byte ^ 1u << m_Random() % 8, static_cast<uint32_t>(m_Random()), 0, 0x7F, 0xFF};
            byte = static_cast<uint8_t>(choices[m_Random() % std::size(choices)]);
        }
        if (NetworkMessage(bytes).id == 250) return Next(); // the fixture's own
        BitWriter message;
        message.WriteBytes(bytes);
        return message;
    }

private:
    std::vector<BitWriter> m_Samples;
    std::mt19937 m_Random{static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
};

class DamagedMessages : public HostileClient, public testing::WithParamInterface<int> {
protected:
    static constexpr int kMessagesInRound = 200;

    Fuzzer MakeFuzzer(uint32_t ownID) const {
        std::vector<BitWriter> samples = {MakeMessage(kMessageClientInit, {1}),
                                          MakeMessage(kMessageServerInit, {1, 0, 1, 50, 2, 1, 2}),
                                          MakeMessage(kMessagePasswordChallenge, {1, 2, 3, 4}),
                                          MakeMessage(kMessageProxyServerInit, {1, 2}),
                                          MakeMessage(kMessageMasterNotice, {4, 0x41414141}),
                                          MakeMessage(kMessageHostIdentifier, {1}),
                                          MakeRemoveRPCs(kNoPlayer),
                                          MakeInstantiate({ownID, ownID + 1}),
                                          MakeDestroy({.id = ownID}),
                                          MakeState({.id = ownID}, 3),
                                          MakeState({.id = ownID}, 3, kMessageStateUpdate),
                                          MakeCall(kRequestBatchRPC, {}),
                                          MakeCall(kReceiveBatchRPC, MakeMessage(MessageID{}, {9})),
                                          MakeSay(kTalker, RPCMode::AllBuffered, "hello"),
                                          MakeSay({.id = ownID}, RPCMode::OnePlayer, "psst", 1)};
        for (uint32_t id = 1; id <= 5; ++id) {
            samples.push_back(MakeState({0, id, NetworkViewID::Type::Scene}, 1));
            samples.back().WriteBytes(std::array<uint8_t, 40>{});
        }
        kTalker.Write(samples.emplace_back(kMessageStateRequest));
        BitWriter& everything = samples.emplace_back();
        kTalker.Write(everything);
        everything.WriteBytes(std::array<uint8_t, 60>{});
        everything = MakeCall("Everything", everything);
        BitWriter& list = samples.emplace_back(MakeMessage(kMessageTableContents, {1}));
        WriteRow(list, {{}, {}, {}, {}, 0, "Name", 1, 2, 0, std::string(32, '1'), 80, "Comment", "5"});
        for (const BitWriter& sample : std::vector(samples)) samples.push_back(MakeRelayed(Loopback(1), sample));
        return Fuzzer(std::move(samples));
    }

    /// Runs the rounds of so many messages; memory may grow only in the first half.
    void RunRounds(int messages, const std::function<void()>& round) {
        const int rounds = messages / kMessagesInRound;
        size_t halfway = 0;
        for (int i = 0; i < rounds && !HasFailure(); ++i) {
            if (i == rounds / 2) halfway = GetAllocatedBytes();
            round();
            RunFrames(1);
            for (TestPeer* peer : {&m_Proxy, &m_Honest, &m_Hostile, &m_Stranger}) peer->inbox.clear();
            m_Reported.messages.clear();
            g_Heard.clear();
        }
        RecordProperty("growth", std::to_string(static_cast<long>(GetAllocatedBytes() - halfway)));
        if (HasFailure()) return;
        EXPECT_LT(GetAllocatedBytes(), halfway + (2 << 20));
    }
};

} // namespace

TEST_P(DamagedMessages, LeaveAServerAndItsHonestClientGoing) {
    Fuzzer fuzzer = MakeFuzzer(m_HostileID);
    TestPeer master;
    MasterServer::SetAddress("127.0.0.1", master.GetPort());
    MasterServer::RegisterHost("Race", "Hilltop");
    ASSERT_TRUE(WaitUntil([&] { return master.Count(kMessageRowUpdate) > 0; }));
    const std::array senders = {&m_Hostile, &m_Hostile, &m_Proxy, &m_Stranger, &master};
    float x = 0;
    RunRounds(GetParam(), [&] {
        for (size_t i = 0; i < kMessagesInRound; ++i) {
            const BitWriter message = fuzzer.Next();
            // The master server may send the player anywhere, and these tests stay on this machine.
            if (NetworkMessage(message.GetBytes()).id != kMessageRedirection)
                Send(*senders[i % senders.size()], message);
        }
        Send(m_Honest, MakeState(m_Ball, ++x));
        for (TestPeer* peer : {&m_Hostile, &m_Proxy, &master, &m_Honest}) Settle(*peer);
        ASSERT_EQ(GetBallX(), x);
        // What a game does with the leavings of players.
        for (const NetworkView* view : FindAllObjects<NetworkView>())
            if (view->IsRegistered() && view->GetName().starts_with("Ball") && view->GetViewID() != m_Ball)
                Script::Destroy(view->GetGameObject());
    });
}

TEST_P(DamagedMessages, LeaveAClientGoing) {
    Fuzzer fuzzer = MakeFuzzer(200);
    Network::Disconnect(0);
    Network::SetUseProxy(false);
    TestPeer server;
    JoinServer(server);
    RunRounds(GetParam(), [&] {
        for (int i = 0; i < kMessagesInRound; ++i) {
            const BitWriter message = fuzzer.Next();
            const auto call = RemoteCallMessage::Read(NetworkMessage(message.GetBytes()));
            BitReader body = call ? call->body : BitReader();
            // A server may destroy the level, but then the rest would find nothing to damage.
            if (!call || call->name != kDestroyRPC || !NetworkViewID::Read(body).IsSceneID()) Send(server, message);
        }
        Settle(server);
        server.inbox.clear();
        for (const NetworkView* view : FindAllObjects<NetworkView>())
            if (view->IsRegistered() && view->GetName().starts_with("Ball")) Script::Destroy(view->GetGameObject());
    });
    EXPECT_TRUE(Network::IsClient());
}

INSTANTIATE_TEST_SUITE_P(Few, DamagedMessages, testing::Values(4000));
INSTANTIATE_TEST_SUITE_P(DISABLED_Many, DamagedMessages, testing::Values(500'000));
