#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace Nuvak {

/// Reads numbers of any width from a stream of bits. The lowest bit of each byte, and of each number, comes first.
class BitUnpacker {
public:
    explicit BitUnpacker(std::span<const uint8_t> bytes) : m_Bytes(bytes) {}

    size_t GetBitsLeft() const { return (m_Bytes.size() - m_NextByte) * 8 + m_HeldCount; }

    /// Up to 32 bits, and no more than there are.
    uint32_t Read(uint32_t width) {
        for (; m_HeldCount < width; m_HeldCount += 8) m_Held |= uint64_t{m_Bytes[m_NextByte++]} << m_HeldCount;
        const auto value = static_cast<uint32_t>(m_Held & ((uint64_t{1} << width) - 1));
        m_Held >>= width;
        m_HeldCount -= width;
        return value;
    }

private:
    std::span<const uint8_t> m_Bytes;
    size_t m_NextByte = 0;
    uint64_t m_Held = 0;
    uint32_t m_HeldCount = 0;
};

} // namespace Nuvak
