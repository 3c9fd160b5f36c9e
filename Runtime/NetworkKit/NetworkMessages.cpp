#include "Runtime/NetworkKit/NetworkMessages.h"

#include "Platform/Clock.h"

namespace Nuvak {

bool IsEvent(MessageID id) {
    return (id >= kEventConnectionAccepted && id <= kEventInvalidPassword) || id == kEventModifiedPacket ||
           id == kEventPong || (id >= kEventNatTargetNotConnected && id <= kEventNatPunchSucceeded);
}

uint64_t GetNetworkTime() {
    return static_cast<uint64_t>((ClockIsDriven() ? MonotonicSeconds() : SleeplessSeconds()) * 1000);
}

void WriteTimestamp(BitWriter& message, uint64_t time) {
    message.WriteByte(kMessageTimestamp);
    message.WriteUInt64(time);
}

NetworkMessage::NetworkMessage(ByteSpan bytes) : body(bytes) {
    id = MessageID{body.ReadByte()};
    if (id != kMessageTimestamp || body.GetBitsLeft() <= 64) return;
    timestamp = body.ReadUInt64();
    id = MessageID{body.ReadByte()};
}

std::optional<RemoteCallMessage> RemoteCallMessage::Read(const NetworkMessage& message) {
    BitReader header = message.body;
    std::string name = header.ReadText();
    const size_t bitCount = header.ReadUInt32();
    if (!header.Require(bitCount) || !header.IsOk()) return std::nullopt;
    return RemoteCallMessage{std::move(name), {header.GetRemainingBytes(), bitCount}, message.timestamp};
}

BitWriter RemoteCallMessage::Write() const {
    BitWriter message;
    if (timestamp) WriteTimestamp(message, *timestamp);
    message.WriteByte(kMessageRemoteCall);
    message.WriteText(name);
    message.WriteInt(body.GetBitsLeft());
    message.Append(body);
    return message;
}

} // namespace Nuvak
