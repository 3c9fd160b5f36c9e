// Arrays of numbers in as few bits as their use needs, for stored meshes and rotation curves. The bytes are one stream
// of bits, least significant first, in which the items follow each other without gaps.
//
// Unpacking takes the most items that the caller has a use for, since items of no bits need no bytes. A vector that has
// more, or whose bytes don't hold what it claims, unpacks to nothing.
#pragma once

#include "Runtime/Math/Quaternionf.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace Nuvak {

/// Each item is one of 2^bits even steps from the smallest value to the largest, rounded down.
struct PackedBitVectorFloat {
    static constexpr std::string_view kTypeName = "PackedBitVector";

    uint32_t m_NumItems = 0;
    float m_Range = 0, m_Start = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    /// With `followRange` the bits are those of a range of 1, and each doubling of the range takes one more.
    void PackFloats(std::span<const float> values, int bits, bool followRange = false);
    std::vector<float> UnpackFloats(size_t mostItems) const;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_NumItems, "m_NumItems");
        transfer.Transfer(m_Range, "m_Range");
        transfer.Transfer(m_Start, "m_Start");
        transfer.Transfer(m_Data, "m_Data");
        transfer.Transfer(m_BitSize, "m_BitSize");
        transfer.Align();
    }
};

/// Each item has as many bits as the largest needs.
struct PackedBitVectorInt {
    static constexpr std::string_view kTypeName = "PackedBitVector";

    uint32_t m_NumItems = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    void PackInts(std::span<const uint32_t> values);
    std::vector<uint32_t> UnpackInts(size_t mostItems) const;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_NumItems, "m_NumItems");
        transfer.Transfer(m_Data, "m_Data");
        transfer.Transfer(m_BitSize, "m_BitSize");
        transfer.Align();
    }
};

/// Unit quaternions in 32 bits: which component is the largest, its sign, and the three others, from which it follows.
struct PackedBitVectorQuaternion {
    static constexpr std::string_view kTypeName = "PackedBitVector";

    uint32_t m_NumItems = 0;
    std::vector<uint8_t> m_Data;

    void PackQuats(std::span<const Quaternionf> rotations);
    std::vector<Quaternionf> UnpackQuats() const;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_NumItems, "m_NumItems");
        transfer.Transfer(m_Data, "m_Data");
    }
};

} // namespace Nuvak
