#include "Runtime/Network/StatePacker.h"

#include <algorithm>
#include <limits>

namespace Nuvak {

namespace {

constexpr float kLargestCoordinate = 1e9f;

void Write(BitWriter& message, bool value) { message.WriteBit(value); }
void Write(BitWriter& message, uint8_t value) { message.WriteByte(value); }
void Write(BitWriter& message, int value) { message.WriteInt(value); }
void Write(BitWriter& message, float value) { message.WriteFloat(value); }
void Write(BitWriter& message, const NetworkViewID& value) { value.Write(message); }
void Write(BitWriter& message, const std::string& text) { message.WriteText(text); }
void Write(BitWriter& message, const std::vector<uint8_t>& bytes) {
    message.WriteInt(bytes.size());
    message.WriteBytes(bytes);
}

void Read(BitReader& message, bool& value) { value = message.ReadBit(); }
void Read(BitReader& message, uint8_t& value) { value = message.ReadByte(); }
void Read(BitReader& message, int& value) { value = message.ReadInt(); }
void Read(BitReader& message, float& value) { value = message.ReadFloat(); }
void Read(BitReader& message, NetworkViewID& value) { value = NetworkViewID::Read(message); }
void Read(BitReader& message, std::string& text) { text = message.ReadText(); }
void Read(BitReader& message, std::vector<uint8_t>& bytes) {
    const size_t length = message.ReadUInt32();
    bytes.resize(message.Require(length * 8) ? length : 0);
    message.ReadBytes(bytes);
}

template <class T>
concept ByteString = requires(T value) {
    value.data();
};

/// Takes so many bytes off the front, or all when there are fewer, and then answers with none.
ByteSpan Take(ByteSpan& bytes, size_t count) {
    const ByteSpan taken = count <= bytes.size() ? bytes.first(count) : ByteSpan();
    bytes = bytes.subspan(std::min(count, bytes.size()));
    return taken;
}

template <class T> T TakeValue(ByteSpan& state) {
    if constexpr (ByteString<T>) {
        const ByteSpan bytes = Take(state, TakeValue<uint32_t>(state));
        return T(bytes.begin(), bytes.end());
    } else if constexpr (std::same_as<T, bool>) {
        return TakeValue<uint8_t>(state) != 0; // a script may have put something else here the last time
    } else {
        T value = {};
        if (const ByteSpan bytes = Take(state, sizeof value); !bytes.empty())
            std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
}

template <class T> void AppendValue(PackedState& state, const T& value) {
    if constexpr (ByteString<T>) {
        AppendValue(state, static_cast<uint32_t>(value.size()));
        state.insert(state.end(), value.begin(), value.end());
    } else {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
        state.insert(state.end(), bytes, bytes + sizeof value);
    }
}

} // namespace

StatePacker::StatePacker(BitWriter& message, PackedState* next, ByteSpan previous)
    : StatePacker(BitReader(), next, previous) {
    m_Writer = &message;
}

StatePacker::StatePacker(BitReader message, PackedState* next, ByteSpan previous)
    : m_Reader(message), m_Next(next), m_Previous(previous) {
    if (next) next->clear();
}

template <class T, class Same> void StatePacker::SerializeValue(T& value, Same isSame) {
    if (m_Next) {
        const T old = TakeValue<T>(m_Previous);
        const bool isSent = IsWriting() ? !isSame(value, old) : m_Reader.ReadBit();
        if (IsWriting()) m_Writer->WriteBit(isSent);
        if (!isSent) {
            if (IsReading()) value = old;
            return AppendValue(*m_Next, old);
        }
    }
    if (IsWriting()) {
        Write(*m_Writer, value);
        m_HasChanged = true;
    } else
        Read(m_Reader, value);
    if (m_Next) AppendValue(*m_Next, value);
}

void StatePacker::Serialize(bool& value) { SerializeValue(value); }
void StatePacker::Serialize(uint8_t& value) { SerializeValue(value); }
void StatePacker::Serialize(int& value) { SerializeValue(value); }
void StatePacker::Serialize(NetworkViewID& value) { SerializeValue(value); }
void StatePacker::Serialize(std::vector<uint8_t>& bytes) { SerializeValue(bytes); }
void StatePacker::Serialize(std::string& text) { SerializeValue(text); }

// A refused number stays in the state, which has to be the sender's.
void StatePacker::SerializeFloat(float& value, float threshold, float largest) {
    SerializeValue(value, [=](float a, float b) { return std::abs(a - b) < threshold; });
    if (IsWriting() || std::abs(value) <= largest) return;
    value = 0;
    m_Reader.Fail();
}

void StatePacker::Serialize(float& value, float threshold) {
    SerializeFloat(value, threshold, std::numeric_limits<float>::max());
}

void StatePacker::Serialize(Vector3f& value, float threshold) {
    for (float* part : {&value.x, &value.y, &value.z}) SerializeFloat(*part, threshold, kLargestCoordinate);
}

void StatePacker::Serialize(Quaternionf& value, float threshold) {
    for (float* part : {&value.x, &value.y, &value.z, &value.w}) SerializeFloat(*part, threshold, kLargestCoordinate);
}

} // namespace Nuvak
