// Writes values into a message or reads them from one, so that one function describes both directions.
//
// With delta compression both sides keep the values of the last message, and one that hasn't changed costs one bit:
// 0 for "as before", or 1 and the value. What the previous state lacks counts as zero.
#pragma once

#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Network/NetworkViewID.h"

#include <functional>

namespace Nuvak {

/// The values of a message one after the other, as they lie in memory.
using PackedState = std::vector<uint8_t>;

/// Where a message comes from. A buffered call is sent when its receiver joins. So a count-down that ends for all at
/// once isn't buffered; who joins meanwhile is told the rest of it:
///
///     void Round::Begin() { GetComponent<NetworkView>()->RPC("CountDown", RPCMode::All, 3.0f); }
///     void Round::CountDown(float seconds, const NetworkMessageInfo& info) { StartTime = info.timestamp + seconds; }
///     void Round::OnPlayerConnected(int player) {
///         const auto rest = static_cast<float>(StartTime - Network::GetTime());
///         GetComponent<NetworkView>()->RPC("CountDown", player, rest);
///     }
struct NetworkMessageInfo {
    double timestamp = -1;            ///< when it was sent, in seconds of this peer's network time
    NetworkPlayer sender = kNoPlayer; ///< for a client always the server, also when another client has begun it
    NetworkViewID viewID = {};
};

class StatePacker {
public:
    /// Smaller changes aren't sent.
    static constexpr float kUsualThreshold = 1e-5f, kRotationThreshold = 1e-4f;

    /// Without a next state there is no delta compression. It is filled anew.
    explicit StatePacker(BitWriter& message, PackedState* next = nullptr, ByteSpan previous = {});
    explicit StatePacker(BitReader message, PackedState* next = nullptr, ByteSpan previous = {});

    bool IsReading() const { return !m_Writer; }
    bool IsWriting() const { return m_Writer; }
    /// Whether a value was written.
    bool HasChanged() const { return m_HasChanged; }
    /// Whether all values that were read were there, and sound.
    bool IsOk() const { return m_Reader.IsOk(); }
    bool IsAtEnd() const { return m_Reader.GetBitsLeft() == 0; }

    void Serialize(bool& value);
    void Serialize(uint8_t& value);
    void Serialize(int& value);
    void Serialize(NetworkViewID& value);
    /// What isn't finite reads as 0 and isn't ok. Nor is a coordinate so large that computing with it would overflow.
    void Serialize(float& value, float threshold = kUsualThreshold);
    void Serialize(Vector3f& value, float threshold = kUsualThreshold);
    void Serialize(Quaternionf& value, float threshold = kRotationThreshold);
    /// With their length.
    void Serialize(std::vector<uint8_t>& bytes);
    void Serialize(std::string& text);

private:
    template <class T, class Same = std::equal_to<T>> void SerializeValue(T& value, Same isSame = {});
    void SerializeFloat(float& value, float threshold, float largest);

    BitWriter* m_Writer = nullptr;
    BitReader m_Reader;
    PackedState* m_Next;
    ByteSpan m_Previous; // what is left of it
    bool m_HasChanged = false;
};

/// The packer by the name that scripts know:
///
///     void OnSerializeNetworkView(BitStream& stream, const NetworkMessageInfo&) { stream.Serialize(Score); }
class BitStream : public StatePacker {
public:
    using StatePacker::StatePacker;
};

} // namespace Nuvak
