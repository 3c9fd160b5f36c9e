// Also runs under the thread sanitiser.
#include "Runtime/NetworkKit/Ping.h"
#include "Tests/Runtime/Network/TestPeers.h"

#include <gmock/gmock.h>

#include <sys/socket.h>
#include <unistd.h>

using testing::HasSubstr;
using testing::Not;

static int AwaitOutcome(TestPeer& caller) {
    return PumpUntil([&] { return !caller.inbox.empty(); }) ? std::exchange(caller.inbox, {})[0].bytes[0] : 0;
}

TEST(NetworkPeer, LetsInWhoKnowsThePasswordWithoutSendingIt) {
    TestPeer server(1);
    server.SetIncomingPassword("open sesame");
    const std::pair<const char*, MessageID> attempts[] = {{"", kEventInvalidPassword},
                                                          {"open barley", kEventInvalidPassword},
                                                          {"open sesame", kEventConnectionAccepted},
                                                          {"open sesame", kEventNoFreeConnections}};
    std::deque<TestPeer> callers;
    std::deque<LossyLine> lines;
    for (const auto& [password, outcome] : attempts) {
        LossyLine& line = lines.emplace_back(server.GetPort(), 0);
        ASSERT_TRUE(callers.emplace_back().Connect(Loopback(line.GetPort()), password));
        EXPECT_EQ(AwaitOutcome(callers.back()), outcome);
        EXPECT_THAT(line.GetHeard(), Not(HasSubstr("open")));
    }
    ASSERT_EQ(server.inbox.size(), 1u);
    EXPECT_EQ(server.inbox[0].senderGUID, callers[2].GetGUID());
}

TEST(NetworkPeer, LetsOthersInWhileSilentCallersTakeAllPlaces) {
    TestPeer server(1);
    std::deque<NetworkPeer> callers(40);
    for (NetworkPeer& caller : callers) {
        caller.Start(0);
        caller.Connect(server.GetAddress());
        for (int i = 0; i < 2; ++i) { // then he is asked for the password, and never answers
            caller.Update();
            server.Update();
        }
    }
    TestPeer honest;
    ASSERT_TRUE(honest.Connect(server.GetAddress()));
    EXPECT_EQ(AwaitOutcome(honest), kEventConnectionAccepted);
}

TEST(NetworkPeer, GivesUpOnSilence) {
    NetworkPeer deaf;
    deaf.Start(1);
    TestPeer caller;
    caller.SetTimeouts({.connecting = 0.05});
    ASSERT_TRUE(caller.Connect(Loopback(deaf.GetPort())));
    EXPECT_EQ(AwaitOutcome(caller), kEventConnectionFailed);
}

TEST(NetworkPeer, GivesUpOnOneWhoCannotKeepUp) {
    TestPeer server;
    NetworkPeer slow;
    slow.SetTimeouts(kPatience);
    slow.Start(0);
    slow.Connect(server.GetAddress());
    ASSERT_TRUE(PumpUntil([&] { return server.Take(kEventIncomingConnection).has_value(); }, [&] { slow.Update(); }));

    const std::vector targets(80, Loopback(slow.GetPort()));
    ASSERT_TRUE(server.Send(std::vector<uint8_t>(1 << 20), targets, Reliability::ReliableOrdered));
    EXPECT_EQ(AwaitOutcome(server), kEventConnectionLost);
}

TEST(Ping, SendsAnEchoRequestAndAlwaysEnds) {
    for (const std::string answer : {"echo", ""}) {
        int ends[2];
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_DGRAM, 0, ends), 0);
        send(ends[1], answer.data(), answer.size(), 0);
        EXPECT_EQ(MeasureEcho(ends[0]) >= 0, !answer.empty());
        std::string request(100, '?');
        request.resize(static_cast<size_t>(recv(ends[1], request.data(), request.size(), 0)));
        EXPECT_EQ(request, std::string("\x08\x00\x4E\xAE\0\0\0\0", 8) + std::string(55, 'X') + '\0');
        for (const int end : ends) close(end);
    }

    PingWorker worker;
    const auto nowhere = worker.Queue(""), here = worker.Queue("127.0.0.1"); // not every system lets users ping
    EXPECT_TRUE(PumpUntil([&] { return nowhere->isDone && here->isDone; }, [&] { worker.Update(); }));
    EXPECT_EQ(nowhere->time, -1);
}
