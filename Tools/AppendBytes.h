#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace Nuvak {

inline void AppendBytes(std::vector<std::byte>& bytes, std::span<const std::byte> more) {
    bytes.insert(bytes.end(), more.begin(), more.end());
}

/// Appends a value as it lies in memory.
template <class T> void Append(std::vector<std::byte>& bytes, const T& value) {
    AppendBytes(bytes, std::as_bytes(std::span(&value, 1)));
}

} // namespace Nuvak
