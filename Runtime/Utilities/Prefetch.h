#pragma once

#include <cstddef>

namespace Nuvak {

/// Asks for memory that will be written soon, so that it comes while other work is done.
inline void Prefetch(const void* memory, size_t size) {
    constexpr size_t kCacheLine = 64;
    for (size_t offset = 0; offset < size; offset += kCacheLine)
        __builtin_prefetch(static_cast<const std::byte*>(memory) + offset, 1);
}

} // namespace Nuvak
