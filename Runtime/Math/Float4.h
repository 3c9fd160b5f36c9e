// Four floats that are added and multiplied at once, as the compiler's portable vector type. Each lane rounds as a
// single float does, so results don't depend on whether the processor has such instructions. For use inside functions:
// stored types hold plain floats.
#pragma once

#include <cstring>

namespace Nuvak {

using Float4 [[gnu::vector_size(16)]] = float;

inline Float4 LoadFloat4(const float* from) {
    Float4 value;
    std::memcpy(&value, from, sizeof(value));
    return value;
}
inline void StoreFloat4(float* to, const Float4& value) { std::memcpy(to, &value, sizeof(value)); }

} // namespace Nuvak
