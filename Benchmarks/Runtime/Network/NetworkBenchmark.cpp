// One pass of a server that sends 1,000 moving views to 8 clients, against the same bytes through bare ENet. Both end
// when everything has left the socket; what the clients do with it isn't timed.

#include "Benchmarks/Pairs.h"
#include "NuvakEngine/Network.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"

#include <enet/enet.h>

#include <cstdlib>

using namespace Nuvak;

namespace {

constexpr int kViews = 1000, kClients = 8;
constexpr size_t kChannels = 3;

using Messages = std::vector<std::vector<uint8_t>>;

class BareSession {
public:
    BareSession() {
        ENetAddress address = {htonl(INADDR_LOOPBACK), 0};
        m_Hosts.push_back(enet_host_create(&address, kClients, kChannels, 0, 0));
        for (int i = 0; i < kClients; ++i)
            enet_host_connect(m_Hosts.emplace_back(enet_host_create(nullptr, 1, kChannels, 0, 0)), &m_Hosts[0]->address,
                              kChannels, 0);
        while (m_Hosts[0]->connectedPeers < kClients) Pump();
    }
    ~BareSession() { std::ranges::for_each(m_Hosts, enet_host_destroy); }

    void Send(const Messages& messages, uint32_t flags) {
        for (const std::vector<uint8_t>& message : messages)
            enet_host_broadcast(m_Hosts[0], 0, enet_packet_create(message.data(), message.size(), flags));
        enet_host_flush(m_Hosts[0]);
    }
    void Pump() {
        ENetEvent event;
        for (ENetHost* host : m_Hosts)
            while (enet_host_service(host, &event, 0) > 0) enet_packet_destroy(event.packet);
    }

private:
    std::vector<ENetHost*> m_Hosts; // the server first
};

class EngineSession {
public:
    EngineSession() {
        Network::InitializeServer(kClients, 0);
        const SystemAddress server = SystemAddress::Resolve("127.0.0.1", Network::GetPort());
        for (NetworkPeer& client : m_Clients) {
            client.Start(0);
            client.Connect(server);
            while (!client.IsConnected(server)) Pump();
            client.Send(BitWriter(kMessageClientInit), server);
        }
        while (Network::GetConnections().GetLength() < kClients) {
            Pump();
            GetNetworkManager().NetworkUpdate();
        }
    }

    /// Answers with what the first client got.
    Messages Pump() {
        Messages messages;
        GetNetworkManager().GetPeer().Update();
        for (NetworkPeer& client : m_Clients) {
            client.Update();
            while (std::optional<NetworkPacket> packet = client.Receive())
                if (&client == m_Clients) messages.push_back(std::move(packet->bytes));
        }
        return messages;
    }

private:
    NetworkPeer m_Clients[kClients];
};

double GetBytesOfView(const Messages& messages) {
    size_t bytes = 0;
    for (const std::vector<uint8_t>& message : messages) bytes += message.size();
    return static_cast<double>(bytes) / kViews;
}

} // namespace

void BenchmarkNetwork() {
    const DataFolder data(R"(
BuildSettings: {levels: [Levels/Empty]}
--- # Levels/Empty
objects: []
)");
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    DrivenClock clock;
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    EngineSession engine;
    BareSession bare;

    std::vector<NetworkView*> views;
    for (int i = 0; i < kViews; ++i) {
        views.push_back(
            CreateGameObjectWithComponents("Thing", {"Transform", "NetworkView"}).GetComponent<NetworkView>());
        views.back()->SetViewID(Network::AllocateViewID());
    }
    const auto sendPass = [&] {
        clock.Advance(0.1);
        GetNetworkManager().NetworkUpdate();
    };
    const auto settle = [&] {
        Messages messages;
        for (int round = 0; round < 4; ++round) { // until all is acknowledged
            std::ranges::move(engine.Pump(), std::back_inserter(messages));
            bare.Pump();
        }
        return messages;
    };
    float step = 0;
    const auto move = [&] {
        settle();
        ++step;
        for (const NetworkView* view : views)
            view->GetComponent<Transform>()->SetLocalTRS(
                {step, step, step}, EulerToQuaternion(Vector3f::kOne * (step / 50)), Vector3f::kOne);
    };
    const auto capture = [&] {
        sendPass();
        return settle();
    };

    for (const bool isReliable : {true, false}) {
        const std::string kind = isReliable ? "delta compressed" : "unreliable";
        for (NetworkView* view : views)
            view->SetStateSynchronization(isReliable ? NetworkStateSynchronization::ReliableDeltaCompressed
                                                     : NetworkStateSynchronization::Unreliable);
        capture();
        ReportFigure("A resting view, " + kind, GetBytesOfView(capture()), "bytes");
        move();
        const Messages messages = capture();
        ReportFigure("A moving and turning view, " + kind, GetBytesOfView(messages), "bytes");
        ComparePairs(
            "1,000 moving views to 8 clients, " + kind, 1.5, 101, sendPass,
            [&] { bare.Send(messages, isReliable ? ENET_PACKET_FLAG_RELIABLE : 0); }, move);
    }
    Network::Disconnect(0);
}
