#include "Runtime/NetworkKit/NatClients.h"

#include "Runtime/NetworkKit/PasswordChallenge.h"

#include <algorithm>

namespace Nuvak {

static constexpr uint32_t kPunchMilliseconds = 100;
static constexpr uint32_t kPunchesInAttempt = 60;
static constexpr size_t kMostAttempts = 256;

void NatPunchthroughClient::SetFacilitator(SystemAddress facilitator) {
    m_Facilitator = facilitator;
    m_Target.reset();
    m_Attempts.clear();
}

bool NatPunchthroughClient::OpenNAT(uint64_t targetGUID) {
    m_Target = targetGUID;
    BitWriter request(kMessageNatRequest);
    request.WriteUInt64(targetGUID);
    return m_Peer.Send(request, m_Facilitator);
}

bool NatPunchthroughClient::OnMessage(SystemAddress sender, NetworkMessage message) {
    if (sender != m_Facilitator || message.id < kMessageNatUnknownTarget || message.id > kMessageNatIntroduction)
        return false;
    const uint64_t guid = message.body.ReadUInt64();
    const bool isOurs = m_Target == guid;
    if (isOurs) m_Target.reset();

    if (message.id == kMessageNatIntroduction) {
        const Attempt attempt = {guid, message.body.ReadAddress(), message.body.ReadUInt64(), isOurs,
                                 NetworkPeer::GetTicks()};
        if (message.body.IsOk() && m_Attempts.size() < kMostAttempts) m_Attempts.push_back(attempt);
    } else if (isOurs)
        TellFailure(message.id == kMessageNatUnknownTarget ? kEventNatTargetNotConnected : kEventNatTargetLost, guid);
    return true;
}

void NatPunchthroughClient::TellFailure(MessageID id, uint64_t guid) {
    BitWriter event(id);
    event.WriteUInt64(guid);
    m_Peer.PushEvent(event, m_Facilitator, guid);
}

void NatPunchthroughClient::OnDatagram(const Datagram& datagram) {
    const auto attempt = std::ranges::find(m_Attempts, datagram.token, &Attempt::token);
    if (attempt == m_Attempts.end() || attempt->address.host != datagram.address.host) return;
    attempt->address = datagram.address; // some routers take another port for every destination

    if (datagram.kind == Datagram::kPunch)
        m_Peer.SendDatagram({datagram.address, Datagram::kPunchReply, datagram.token});
    if (datagram.kind != Datagram::kPunchReply || attempt->hasSucceeded) return;
    attempt->hasSucceeded = true;
    BitWriter event(kEventNatPunchSucceeded);
    event.WriteByte(attempt->isOurs);
    m_Peer.PushEvent(event, attempt->address, attempt->guid);
}

void NatPunchthroughClient::Update() {
    const auto isOver = [](const Attempt& attempt) { return attempt.punchCount > kPunchesInAttempt; };
    for (Attempt& attempt : m_Attempts) {
        if (NetworkPeer::GetTicks() - attempt.startTicks < attempt.punchCount * kPunchMilliseconds) continue;
        ++attempt.punchCount;
        if (attempt.hasSucceeded) continue;
        if (isOver(attempt)) {
            BitWriter event(kEventNatPunchFailed);
            event.WriteBit(attempt.isOurs);
            m_Peer.PushEvent(event, attempt.address, attempt.guid);
        } else
            m_Peer.SendDatagram({attempt.address, Datagram::kPunch, attempt.token});
    }
    std::erase_if(m_Attempts, isOver);
}

void NatTypeDetectionClient::DetectNATType(SystemAddress server) {
    m_Server = server;
    m_Token = CreateToken();
    BitWriter request(kMessageNatTypeRequest);
    request.WriteUInt64(m_Token);
    m_Peer.Send(request, server);
}

bool NatTypeDetectionClient::OnMessage(SystemAddress sender, NetworkMessage message) {
    if (sender != m_Server || message.id != kMessageNatSendProbe) return false;
    const SystemAddress target = message.body.ReadAddress();
    if (message.body.IsOk()) m_Peer.SendDatagram({target, Datagram::kProbe, m_Token});
    return true;
}

void NatTypeDetectionClient::OnDatagram(const Datagram& datagram) {
    if (datagram.kind != Datagram::kProbe || datagram.token != m_Token) return;
    BitWriter report(kMessageNatProbeHeard);
    report.WriteAddress(datagram.address);
    m_Peer.Send(report, m_Server);
}

} // namespace Nuvak
