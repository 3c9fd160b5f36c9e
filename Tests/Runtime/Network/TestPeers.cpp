#include "Tests/Runtime/Network/TestPeers.h"

#include <algorithm>
#include <thread>

using namespace std::chrono_literals;

namespace Nuvak {
inline namespace Tests {

using RealClock = std::chrono::steady_clock;

static std::vector<TestPeer*> s_Peers;

bool PumpUntil(const std::function<bool()>& isDone, const std::function<void()>& step) {
    for (const auto end = RealClock::now() + 60s; RealClock::now() < end; std::this_thread::sleep_for(1ms)) {
        TestPeer::PumpAll();
        if (step) step();
        if (isDone()) return true;
    }
    return false;
}

TestPeer::TestPeer(int maxIncomingConnections) {
    SetTimeouts(kPatience);
    Start(maxIncomingConnections);
    s_Peers.push_back(this);
}

TestPeer::~TestPeer() { std::erase(s_Peers, this); }

void TestPeer::PumpAll() {
    for (TestPeer* peer : s_Peers) {
        if (peer->isAsleep) continue;
        peer->Update();
        while (const auto packet = peer->Receive()) peer->Handle(*packet, NetworkMessage(packet->bytes));
        peer->Flush();
    }
}

static MessageID GetID(const NetworkPacket& packet) { return NetworkMessage(packet.bytes).id; }

std::optional<NetworkPacket> TestPeer::Take(MessageID id) {
    const auto found = std::ranges::find(inbox, id, GetID);
    if (found == inbox.end()) return std::nullopt;
    NetworkPacket packet = std::move(*found);
    inbox.erase(found);
    return packet;
}

size_t TestPeer::Count(MessageID id) const { return static_cast<size_t>(std::ranges::count(inbox, id, GetID)); }

void TestMasterServer::Handle(const NetworkPacket& packet, NetworkMessage message) {
    if (IsEvent(message.id)) return TestPeer::Handle(packet, message);
    message.body.ReadBits(24); // the version
    const std::string table = message.body.ReadText();
    if (message.id == kMessageRowRemoval) rows.erase(message.body.ReadUInt32());
    if (message.id == kMessageRowUpdate) {
        const uint32_t id = message.body.ReadBit() ? message.body.ReadUInt32() : 100 + updateCount;
        TableRow row = ReadRow(message.body);
        row[5] = packet.sender.GetHostText().append(7, '\0'); // clients stay on the loopback address
        row.insert(row.begin(), 4, {});
        row.push_back(std::to_string(packet.senderGUID));
        ++updateCount;
        if (!rows.insert_or_assign(id, std::pair(table, row)).second) return;
        BitWriter answer(kMessageHostIdentifier);
        answer.WriteUInt32(id);
        Send(answer, packet.sender);
    }
    if (message.id == kMessageTableQuery) {
        BitWriter answer(kMessageTableContents);
        answer.WriteInt(std::ranges::count_if(rows, [&](const auto& entry) { return entry.second.first == table; }));
        for (const auto& [id, row] : rows)
            if (row.first == table) WriteRow(answer, row.second);
        Send(answer, packet.sender);
    }
}

void TestFacilitator::Handle(const NetworkPacket& packet, NetworkMessage message) {
    if (message.id == kEventIncomingConnection) peers[packet.senderGUID] = packet.sender;
    if (message.id != kMessageNatRequest) return;
    const uint64_t target = message.body.ReadUInt64();
    const auto tell = [&](MessageID id, SystemAddress receiver, uint64_t other) {
        BitWriter answer(id);
        answer.WriteUInt64(other);
        if (id == kMessageNatIntroduction) {
            answer.WriteAddress(peers[other]);
            answer.WriteUInt64(target ^ packet.senderGUID);
        }
        Send(answer, receiver);
    };
    if (!peers.contains(target)) return tell(kMessageNatUnknownTarget, packet.sender, target);
    tell(kMessageNatIntroduction, packet.sender, target);
    tell(kMessageNatIntroduction, peers[target], packet.senderGUID);
}

void TestProxy::Handle(const NetworkPacket& packet, NetworkMessage message) {
    heard.append(packet.bytes.begin(), packet.bytes.end());
    if (message.id == kEventIncomingConnection) return;
    if (message.id == kMessageProxyServerInit) {
        m_Server = packet.sender;
        BitWriter answer(kMessageProxyServerInit);
        answer.WriteInt(1);
        answer.WriteUInt16(GetAddress().port);
        Send(answer, m_Server);
    } else if (packet.sender == m_Server) {
        const SystemAddress client = message.body.ReadAddress();
        Send(message.body.GetRemainingBytes(), {&client, 1}, Reliability::ReliableOrdered);
    } else {
        BitWriter relayed(kMessageRelayFromClient);
        relayed.WriteAddress(packet.sender);
        if (message.id == kMessageProxyClientInit) {
            relayed.WriteByte(kMessageClientInit);
            relayed.WriteInt(1);
        } else
            relayed.Append(message.id == kMessageRelayToServer ? message.body : BitReader(packet.bytes));
        Send(relayed, m_Server);
    }
}

} // namespace Tests
} // namespace Nuvak
