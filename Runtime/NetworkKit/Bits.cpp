#include "Runtime/NetworkKit/Bits.h"

#include <algorithm>

namespace Nuvak {

bool BitReader::Require(size_t bitCount) {
    if (bitCount <= GetBitsLeft()) return true;
    m_Position = m_End;
    Fail();
    return false;
}

uint32_t BitReader::ReadBits(int count) {
    if (!Require(static_cast<size_t>(count))) return 0;
    const size_t first = m_Position / 8;
    m_Position += static_cast<size_t>(count);
    const size_t end = (m_Position + 7) / 8;
    uint64_t word = 0;
    for (size_t i = first; i < end; ++i) word = word << 8 | m_Bytes[i];
    return static_cast<uint32_t>(word >> (end * 8 - m_Position) & ((uint64_t{1} << count) - 1));
}

uint64_t BitReader::ReadUInt64() {
    if (!Require(64)) return 0;
    const uint64_t high = ReadUInt32();
    return high << 32 | ReadUInt32();
}

SystemAddress BitReader::ReadAddress() { return {~ReadUInt32(), ReadUInt16()}; }

void BitReader::ReadBytes(std::span<uint8_t> bytes) {
    Require(bytes.size() * 8);
    for (uint8_t& byte : bytes) byte = ReadByte();
}

std::string BitReader::ReadString(size_t length) {
    if (!Require(length * 8)) return {};
    std::string text(length, '\0');
    ReadBytes({reinterpret_cast<uint8_t*>(text.data()), length});
    return text;
}

std::string BitReader::ReadText() {
    const size_t length = ReadUInt16();
    if (length <= kLongestNetworkText) return ReadString(length);
    Fail();
    return {};
}

void BitWriter::WriteUInt64(uint64_t value) {
    WriteInt(value >> 32);
    WriteInt(value);
}

void BitWriter::WriteAddress(SystemAddress address) {
    WriteUInt32(~address.host);
    WriteUInt16(address.port);
}

void BitWriter::WriteBytes(ByteSpan bytes) {
    for (const uint8_t byte : bytes) WriteByte(byte);
}

void BitWriter::WriteText(std::string_view text) {
    const auto continuesCharacter = [&](size_t i) { return i < text.size() && (text[i] & 0xC0) == 0x80; };
    size_t length = std::min(text.size(), kLongestNetworkText);
    while (length > 0 && continuesCharacter(length)) --length;
    WriteUInt16(static_cast<uint16_t>(length));
    WriteBytes(AsBytes(text.substr(0, length)));
}

void BitWriter::Append(BitReader bits) {
    while (const int count = static_cast<int>(std::min<size_t>(bits.GetBitsLeft(), 32)))
        WriteBits(bits.ReadBits(count), count);
}

void BitWriter::Grow() { m_Bytes.resize(std::max<size_t>(m_Bytes.size() * 2, 64)); }

} // namespace Nuvak
