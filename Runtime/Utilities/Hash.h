#pragma once

#include <cstdint>

namespace Nuvak {

/// Robert Jenkins' hash of a 32-bit integer: every bit of the key moves about half of the bits of the result.
constexpr uint32_t HashInt32(uint32_t key) {
    key = (key + 0x7ed55d16) + (key << 12);
    key = (key ^ 0xc761c23c) ^ (key >> 19);
    key = (key + 0x165667b1) + (key << 5);
    key = (key + 0xd3a2646c) ^ (key << 9);
    key = (key + 0xfd7046c5) + (key << 3);
    key = (key ^ 0xb55a4f09) ^ (key >> 16);
    return key;
}

} // namespace Nuvak
