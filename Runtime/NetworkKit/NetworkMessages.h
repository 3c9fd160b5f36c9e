// What travels between peers. A message begins with its ID, or with a time stamp and then its ID.
#pragma once

#include "Runtime/NetworkKit/Bits.h"

#include <optional>

namespace Nuvak {

enum MessageID : uint8_t {
    kMessageNothing = 1,
    kMessagePasswordChallenge = 5, ///< 16 bytes
    kMessagePasswordProof = 6,     ///< 32 bytes
    kMessageRefusal = 7,           ///< the event that tells a client why it may not join
    kMessageRemoteCall = 11,
    kMessageTimestamp = 27, ///< 64 bits of milliseconds, which arrive in the receiver's clock

    // Events are what a peer has to tell about its own connections. Nobody can send one.
    kEventConnectionAccepted = 14,
    kEventConnectionFailed = 15,
    kEventAlreadyConnected = 16,
    kEventIncomingConnection = 17,
    kEventNoFreeConnections = 18,
    kEventDisconnected = 19,
    kEventConnectionLost = 20,
    kEventPublicKeyMismatch = 21,
    kEventBanned = 22,
    kEventInvalidPassword = 23,
    kEventModifiedPacket = 26,
    kEventPong = 28,
    kEventNatTargetNotConnected = 69, ///< the target's GUID
    kEventNatTargetLost = 71,         ///< the target's GUID
    kEventNatPunchFailed = 73,        ///< a bit: this peer began
    kEventNatPunchSucceeded = 74,     ///< a byte: this peer began

    // With the facilitator
    kMessageNatRequest = 60,       ///< the target's GUID
    kMessageNatUnknownTarget = 61, ///< the target's GUID
    kMessageNatTargetLeft = 62,    ///< the target's GUID
    kMessageNatIntroduction = 63,  ///< the other's GUID and address, a token of 64 bits for both

    // With the master server
    kMessageTableQuery = 75,
    kMessageRowUpdate = 76,
    kMessageRowRemoval = 77,
    kMessageTableContents = 78,
    kMessageUnknownTable = 79,
    kMessageWrongTablePassword = 80,
    kMessageHostIdentifier = 200, ///< 32 bits
    kMessageRedirection = 201,    ///< the new addresses of master server and facilitator
    kMessageMasterNotice = 202,   ///< a length of 32 bits, and text

    // With the test server
    kMessageNatTypeRequest = 105, ///< a token of 64 bits
    kMessageNatSendProbe = 106,   ///< the address to send the token to
    kMessageNatProbeHeard = 107,  ///< the address that sent the token
    kMessageNatType = 108,        ///< a byte
    kMessageTestPort = 253,       ///< the port in 32 bits
    kMessageTestDone = 254,

    // Between server and client
    kMessageStateUpdate = 127,
    kMessageInitialState = 128,
    kMessageServerInit = 129,
    kMessageRemoveRPCs = 130,
    kMessageClientInit = 131,
    kMessageStateRequest = 137, ///< the ID of a view, whose whole state the client needs

    // With the proxy
    kMessageProxyClientInit = 132,
    kMessageRelayToServer = 133,   ///< a state message
    kMessageRelayToClient = 134,   ///< the client's address, and any message
    kMessageRelayFromClient = 135, ///< the client's address, and any message
    kMessageProxyServerInit = 136,
};

bool IsEvent(MessageID id);

/// The clock of time stamps, in milliseconds.
uint64_t GetNetworkTime();

void WriteTimestamp(BitWriter& message, uint64_t time);

/// A message taken apart. Refers to its bytes.
struct NetworkMessage {
    explicit NetworkMessage(ByteSpan bytes);

    std::optional<uint64_t> timestamp;
    MessageID id = kMessageNothing;
    BitReader body;
};

/// A call by name, with a body of any number of bits.
struct RemoteCallMessage {
    std::string name;
    BitReader body;
    std::optional<uint64_t> timestamp;

    /// Nothing when the message is damaged.
    static std::optional<RemoteCallMessage> Read(const NetworkMessage& message);
    BitWriter Write() const;
};

} // namespace Nuvak
