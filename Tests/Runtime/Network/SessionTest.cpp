// Whole sessions: every player is a process of its own, which the test tells what to do and asks what it sees.
#include "NuvakEngine/Application.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/Runtime/Network/NetworkFixture.h"
#include "Tests/Runtime/NetworkKit/TestLine.h"

#include <sstream>

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr int kOrders = 99; // the descriptor, in a player's process

std::string ReceiveText(int socket) {
    std::string text(1 << 16, '\0');
    text.resize(static_cast<size_t>(std::max<ssize_t>(recv(socket, text.data(), text.size(), 0), 0)));
    return text;
}

class SessionPlayer : public NetworkFixture {
protected:
    /// An order is a verb, a word and a number.
    std::string Obey(const std::string& order) {
        std::string verb, word;
        int number = 0;
        std::istringstream(order) >> verb >> word >> number;
        NetworkView& talker = Find<NetworkView>("Talker");

        if (verb == "sleep") SleepSeconds(number);
        if (verb == "use" && word == "master") MasterServer::SetAddress("127.0.0.1", number);
        if (verb == "use" && word == "facilitator") Network::SetFacilitator("127.0.0.1", number);
        if (verb == "use" && word == "proxy") Network::SetProxy("127.0.0.1", number), Network::SetUseProxy(true);
        if (verb == "serve") {
            Network::SetIncomingPassword(word);
            Network::InitializeServer(4, 0, number);
            return std::to_string(Network::GetPort());
        }
        if (verb == "join") Network::Connect("127.0.0.1", number, word);
        if (verb == "leave") Network::Disconnect(number);
        if (verb == "hurry") Network::SetTimeouts({.silence = 0.3});
        if (verb == "register") MasterServer::RegisterHost("Race", word, "All welcome");
        if (verb == "search") MasterServer::RequestHostList("Race");
        if (verb == "joinListed") Network::Connect(MasterServer::PollHostList()[0], word);

        if (verb == "move") Find<Transform>(word).SetLocalPosition({static_cast<float>(number), 0, 0});
        if (verb == "reload") Application::LoadLevel(0);
        if (verb == "throw") Find<Rigidbody>("Body").SetVelocity({40, 0, 0});
        if (verb == "wave") Find<Animation>("Figure").Play();
        if (verb == "make") Network::Instantiate(GetBallPrefab(), {static_cast<float>(number), 0, 0}, {});
        if (verb == "destroy") Network::Destroy(Find<NetworkView>(word).GetViewID());
        if (verb == "say") talker.RPC("Say", static_cast<RPCMode>(number), word);
        if (verb == "whisper") talker.RPC("Say", number, word);
        if (verb == "score") talker.RPC("SetScore", RPCMode::Server, number);
        if (verb == "change") talker.RPC("ChangeLevel", RPCMode::AllBuffered, 0, number);
        if (verb == "count") m_Count = 0;
        if (verb == "everything")
            talker.RPC("Everything", RPCMode::Others, true, -7, 0.5f, "Grüße", Network::GetPlayer(), kMover,
                       Vector3f{1, 2, 3}, Quaternionf{0, 1, 0, 0}, std::vector<uint8_t>(5000, 9));

        if (verb == "where")
            return FindGameObject(word) ? FormatString("%.1f", Find<Transform>(word).GetPosition().x) : "nowhere";
        std::string heard;
        for (const std::string& line : g_Heard) heard += line + ";";
        return "heard " + heard;
    }

    /// One call in every frame, so that each has a datagram of its own to lose.
    void CountOn() {
        if (m_Count < kCountedCalls) Find<NetworkView>("Talker").RPC("Say", RPCMode::Others, std::to_string(m_Count++));
    }

public:
    static constexpr int kCountedCalls = 40;

private:
    int m_Count = kCountedCalls;
};

class PlayerProcess {
public:
    PlayerProcess() {
        int ends[2];
        socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends);
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, ends[1], kOrders);
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        const char* arguments[] = {"tests", "--gtest_filter=SessionPlayer.*", "--gtest_also_run_disabled_tests",
                                   nullptr};
        const std::string program = std::filesystem::read_symlink("/proc/self/exe");
        // What the process keeps in temporary folders goes with ours, even when it is killed.
        const std::string folder = "TMPDIR=" + m_Folder.GetPath();
        std::vector<const char*> environment = {folder.c_str()};
        for (char** entry = environ; *entry; ++entry)
            if (!std::string_view(*entry).starts_with("GTEST_")) environment.push_back(*entry);
        environment.push_back(nullptr);
        if (posix_spawn(&m_ID, program.c_str(), &actions, nullptr, const_cast<char**>(arguments),
                        const_cast<char**>(environment.data())) != 0)
            throw std::runtime_error("No process");
        posix_spawn_file_actions_destroy(&actions);
        close(ends[1]);
        m_Socket = ends[0];
    }
    ~PlayerProcess() {
        close(m_Socket);
        int status = 0;
        waitpid(m_ID, &status, 0);
        EXPECT_EQ(status, m_IsKilled ? SIGKILL : 0);
    }

    void Kill() { m_IsKilled = kill(m_ID, SIGKILL) == 0; }

    std::string Do(const std::string& order, int number = 0) const {
        const std::string text = order + " " + std::to_string(number);
        send(m_Socket, text.data(), text.size(), MSG_NOSIGNAL);
        std::string answer = ReceiveText(m_Socket);
        if (answer.empty()) throw std::runtime_error("The player has ended at: " + text);
        return answer;
    }

    testing::AssertionResult Answers(const std::string& order, const std::string& part) const {
        std::string answer;
        if (PumpUntil([&] { return (answer = Do(order)).find(part) != answer.npos; }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << answer;
    }
    testing::AssertionResult Hears(const std::string& line) const { return Answers("tell", line + ";"); }
    testing::AssertionResult Sees(const std::string& name, const std::string& x) const {
        return Answers("where " + name, x);
    }

private:
    TemporaryFolder m_Folder;
    pid_t m_ID;
    int m_Socket;
    bool m_IsKilled = false;
};

constexpr int kOthers = 1, kAll = 2, kAllBuffered = 6;

class Session : public testing::TestWithParam<double> {};

} // namespace

// No test, but what the processes of the others run.
TEST_F(SessionPlayer, DISABLED_ObeysOrders) {
    Network::SetSendRate(30);
    for (auto nextFrame = std::chrono::steady_clock::now();;) {
        if (pollfd orders = {kOrders, POLLIN, 0}; poll(&orders, 1, 5) > 0) {
            const std::string order = ReceiveText(kOrders);
            if (order.empty()) return;
            const std::string answer = Obey(order);
            send(kOrders, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
        if (std::chrono::steady_clock::now() < nextFrame) continue;
        CountOn();
        RunFrames(1);
        nextFrame = std::chrono::steady_clock::now() + std::chrono::milliseconds(10);
    }
}

TEST_P(Session, KeepsThreePlayersAlike) {
    PlayerProcess server, early, late;
    early.Do("sleep for", 10'000); // no two clocks are alike
    late.Do("sleep for", 20'000);
    const int port = std::stoi(server.Do("serve secret"));
    const LineQuality quality = {.loss = GetParam(), .jitter = std::chrono::milliseconds(GetParam() > 0 ? 30 : 0)};
    const TestLine earlyLine(port, quality), lateLine(port, quality);
    early.Do("join secret", earlyLine.GetPort());
    ASSERT_TRUE(early.Hears("joined as 1"));
    ASSERT_TRUE(server.Hears("connected 1"));

    server.Do("move Mover", 4);
    server.Do("move Drifter", 5);
    server.Do("throw it");
    server.Do("wave it");
    early.Do("make one", 6);
    early.Do("score to", 12);
    early.Do("say kept", kAllBuffered);
    early.Do("say fleeting", kAll);
    ASSERT_TRUE(server.Sees("Ball", "6.0"));
    early.Do("move Ball", 7);
    ASSERT_TRUE(server.Hears("say fleeting by 1"));
    ASSERT_TRUE(server.Sees("Body", "9."));

    late.Do("join secret", lateLine.GetPort());
    for (const PlayerProcess* player : {&server, &early, &late}) {
        ASSERT_TRUE(player->Sees("Mover", "4.0"));
        ASSERT_TRUE(player->Sees("Drifter", "5.0"));
        ASSERT_TRUE(player->Sees("Figure", "3.0"));
        ASSERT_TRUE(player->Sees("Ball", "7.0"));
        ASSERT_TRUE(player->Hears("made 1"));
        ASSERT_TRUE(PumpUntil([&] { return player->Do("where Body") == server.Do("where Body"); }));
    }
    ASSERT_TRUE(late.Hears("score 12"));
    EXPECT_THAT(late.Do("tell"), testing::AllOf(HasSubstr("say kept"), Not(HasSubstr("fleeting"))));

    early.Do("everything now");
    for (const PlayerProcess* player : {&server, &late})
        ASSERT_TRUE(
            player->Hears("1 -7 0.5 Grüße 1 (SceneID: 2 Level Prefix: 0) 3 1 (SceneID: 1 Level Prefix: 0) 1 5000:9"));
    early.Do("whisper psst", 2);
    early.Do("count up");
    std::string counted = "say psst by 0;";
    for (int i = 0; i < SessionPlayer::kCountedCalls; ++i) counted += FormatString("say %d by 0;", i);
    ASSERT_TRUE(late.Answers("tell", counted));
    EXPECT_THAT(server.Do("tell"), Not(HasSubstr("psst")));

    early.Do("destroy Ball");
    ASSERT_TRUE(late.Sees("Ball", "nowhere"));
    late.Do("move Mover", 99); // only for himself, until he loads the level again
    late.Do("reload all");
    ASSERT_TRUE(late.Sees("Mover", "4.0"));
    server.Do("move Mover", 8);
    ASSERT_TRUE(late.Sees("Mover", "8.0"));

    server.Do("change level", 1);
    ASSERT_TRUE(server.Sees("Mover", "0.0"));
    server.Do("move Mover", 9);
    PlayerProcess last;
    last.Do("join secret", port);
    for (const PlayerProcess* player : {&early, &late, &last}) ASSERT_TRUE(player->Sees("Mover", "9.0"));
    early.Do("leave within", 200);
    late.Kill();
    const bool farewellMayBeLost = GetParam() > 0;
    if (farewellMayBeLost) server.Do("hurry up");
    ASSERT_TRUE(server.Hears("disconnected 1"));
    server.Do("hurry up");
    ASSERT_TRUE(server.Hears("disconnected 2"));
}

INSTANTIATE_TEST_SUITE_P(LosingPackets, Session, testing::Values(0.0, 0.1));

TEST(SessionServices, LeadToAHostThroughFacilitatorAndProxy) {
    TestMasterServer master;
    TestFacilitator facilitator;
    TestProxy proxy;
    PlayerProcess host, punching, relayed;
    for (const PlayerProcess* player : {&host, &punching}) {
        player->Do("use master", master.GetPort());
        player->Do("use facilitator", facilitator.GetPort());
    }
    for (const PlayerProcess* player : {&host, &relayed}) player->Do("use proxy", proxy.GetPort());
    const int port = std::stoi(host.Do("serve secret", true));
    host.Do("register Hilltop");
    ASSERT_TRUE(host.Hears("initialized -2"));
    ASSERT_TRUE(host.Hears("master event 3"));
    ASSERT_TRUE(PumpUntil([&] { return facilitator.peers.size() == 1; }));

    punching.Do("search it");
    ASSERT_TRUE(punching.Hears("master event 4"));
    punching.Do("joinListed secret");
    ASSERT_TRUE(punching.Hears("joined as 1"));
    EXPECT_EQ(facilitator.peers.size(), 2u);

    relayed.Do("sleep for", 10'000);
    relayed.Do("join guess", port);
    ASSERT_TRUE(relayed.Hears("failed 23"));
    relayed.Do("join secret", port);
    ASSERT_TRUE(relayed.Hears("joined as 2"));
    EXPECT_THAT(proxy.heard, Not(HasSubstr("secret")));

    host.Do("move Mover", 4);
    relayed.Do("make one", 1);
    relayed.Do("move Ball", 2);
    relayed.Do("everything now");
    punching.Do("say hello", kOthers);
    ASSERT_TRUE(relayed.Sees("Mover", "4.0"));
    ASSERT_TRUE(relayed.Hears("say hello by 0"));
    ASSERT_TRUE(punching.Sees("Ball", "2.0"));
    ASSERT_TRUE(punching.Hears(") 1 5000:9"));

    proxy.Shutdown();
    ASSERT_TRUE(host.Hears("disconnected 2"));
    ASSERT_TRUE(relayed.Hears("left 19"));
    host.Do("leave within", 0);
    ASSERT_TRUE(punching.Hears("left 19"));
}
