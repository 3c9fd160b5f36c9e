#pragma once

#include <random>
#include <string>

namespace Nuvak {
inline namespace Tests {

/// Bytes that pack to about half.
inline std::string MakeFiller(size_t size, unsigned seed = 1) {
    std::minstd_rand random(seed);
    std::string bytes(size, 0);
    for (char& byte : bytes) byte = static_cast<char>('a' + random() / 256 % 12);
    return bytes;
}

} // namespace Tests
} // namespace Nuvak
