// Messages are streams of bits: each value follows the one before without a gap, its most significant bit first.
#pragma once

#include "Runtime/NetworkKit/SystemAddress.h"

#include <bit>
#include <concepts>
#include <cstring>
#include <span>
#include <string_view>

namespace Nuvak {

using ByteSpan = std::span<const uint8_t>;

inline ByteSpan AsBytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

/// In bytes.
inline constexpr size_t kLongestNetworkText = 4096;

/// Reads bytes that somebody else keeps; a copy remembers the place. Past the end everything reads as zero, so a
/// handler reads all of its message and then asks once whether it was there.
class BitReader {
public:
    BitReader() = default;
    explicit BitReader(ByteSpan bytes) : BitReader(bytes, bytes.size() * 8) {}
    BitReader(ByteSpan bytes, size_t bitCount) : m_Bytes(bytes.data()), m_End(bitCount) {}

    bool IsOk() const { return m_IsOk; }
    /// For what is there but can't be right.
    void Fail() { m_IsOk = false; }
    size_t GetBitsLeft() const { return m_End - m_Position; }
    /// Whether that many bits are left. If not, this has failed and is at its end.
    bool Require(size_t bitCount);

    /// Up to 32.
    uint32_t ReadBits(int count);
    bool ReadBit() { return ReadBits(1); }
    uint8_t ReadByte() { return static_cast<uint8_t>(ReadBits(8)); }
    uint16_t ReadUInt16() { return static_cast<uint16_t>(ReadBits(16)); }
    uint32_t ReadUInt32() { return ReadBits(32); }
    int ReadInt() { return static_cast<int>(ReadBits(32)); }
    uint64_t ReadUInt64();
    float ReadFloat() { return std::bit_cast<float>(ReadBits(32)); }
    SystemAddress ReadAddress();

    void ReadBytes(std::span<uint8_t> bytes);
    /// Empty when fewer bytes are left: no length from the network gets more memory than its message has.
    std::string ReadString(size_t length);
    std::string ReadText();
    /// What is left, from the next whole byte on.
    ByteSpan GetRemainingBytes() const { return {m_Bytes + (m_Position + 7) / 8, GetBitsLeft() / 8}; }

private:
    const uint8_t* m_Bytes = nullptr;
    size_t m_Position = 0, m_End = 0;
    bool m_IsOk = true;
};

class BitWriter {
public:
    BitWriter() = default;
    /// Begins a message with its ID.
    explicit BitWriter(uint8_t id) { WriteByte(id); }

    /// Keeps its memory.
    void Clear() { m_BitCount = 0; }
    size_t GetBitCount() const { return m_BitCount; }
    /// Zeros fill the last one.
    ByteSpan GetBytes() const { return {m_Bytes.data(), (m_BitCount + 7) / 8}; }
    BitReader GetReader() const { return {GetBytes(), m_BitCount}; }

    /// The lowest 1 to 32 bits of the value.
    void WriteBits(uint32_t value, int count) {
        static_assert(std::endian::native == std::endian::little);
        const size_t index = m_BitCount / 8, used = m_BitCount % 8;
        if (index + sizeof(uint64_t) > m_Bytes.size()) [[unlikely]]
            Grow();
        m_BitCount += static_cast<size_t>(count);
        const uint64_t begun = m_Bytes[index] & (0xFF00u >> used);
        const uint64_t word = __builtin_bswap64(begun << 56 | uint64_t{value} << (64 - count) >> used);
        std::memcpy(&m_Bytes[index], &word, sizeof word);
    }
    void WriteBit(bool value) { WriteBits(value, 1); }
    void WriteByte(uint8_t value) { WriteBits(value, 8); }
    void WriteUInt16(uint16_t value) { WriteBits(value, 16); }
    void WriteUInt32(uint32_t value) { WriteBits(value, 32); }
    void WriteInt(std::integral auto value) { WriteBits(static_cast<uint32_t>(value), 32); }
    void WriteUInt64(uint64_t value);
    void WriteFloat(float value) { WriteBits(std::bit_cast<uint32_t>(value), 32); }
    /// The host's bits are turned over, so that routers that rewrite addresses in passing don't find it.
    void WriteAddress(SystemAddress address);

    void WriteBytes(ByteSpan bytes);
    /// With its length. One that is too long is cut between two characters.
    void WriteText(std::string_view text);
    /// All that the reader has left.
    void Append(BitReader bits);

private:
    void Grow();

    std::vector<uint8_t> m_Bytes;
    size_t m_BitCount = 0;
};

} // namespace Nuvak
