#include "Tests/Damage.h"

#include <gtest/gtest.h>

#include <atomic>
#include <bit>
#include <cstring>
#include <limits>
#include <random>

namespace Nuvak {
inline namespace Tests {

static size_t RandomBelow(size_t bound) {
    static std::mt19937 random(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
    return random() % bound;
}

static char DamageByte(char byte) {
    constexpr char kTellingValues[] = {0, 1, 0x7F, '\x80', '\xFF'};
    switch (RandomBelow(4)) {
    case 0: return kTellingValues[RandomBelow(std::size(kTellingValues))];
    case 1: return static_cast<char>(byte + RandomBelow(9) - 4); // pointers then lead to neighbours
    case 2: return static_cast<char>(byte ^ 1 << RandomBelow(8));
    default: return static_cast<char>(RandomBelow(256));
    }
}

/// Numbers at which arithmetic goes wrong, which single bytes seldom make.
static void DamageWord(char* word) {
    using Float = std::numeric_limits<float>;
    constexpr float kFloats[] = {Float::quiet_NaN(), Float::infinity(), Float::max(), Float::min(), 1e9f, 1e-9f, 0};
    constexpr uint32_t kTellingInts[] = {INT32_MAX, 0x10000, 0x1000, 0x7FFFFFFE};
    uint32_t value = RandomBelow(3) ? std::bit_cast<uint32_t>(kFloats[RandomBelow(std::size(kFloats))])
                                    : kTellingInts[RandomBelow(std::size(kTellingInts))];
    if (RandomBelow(3) == 0) value ^= 0x80000000;
    std::memcpy(word, &value, sizeof(value));
}

std::string Damage(std::string bytes) {
    const std::string valid = bytes;
    if (RandomBelow(20) == 0) {
        bytes.resize(RandomBelow(bytes.size()));
        const uint32_t size = __builtin_bswap32(static_cast<uint32_t>(bytes.size()));
        if (bytes.size() >= 8 && RandomBelow(2)) std::memcpy(bytes.data() + 4, &size, sizeof(size));
    }
    while (bytes == valid)
        for (size_t changes = 1 + RandomBelow(3); changes > 0; --changes) {
            const size_t place = RandomBelow(bytes.size());
            if (RandomBelow(4) == 0 && (place | 3) < bytes.size())
                DamageWord(&bytes[place & ~size_t{3}]);
            else
                bytes[place] = DamageByte(bytes[place]);
        }
    return bytes;
}

static std::atomic<size_t> largestAllocation = 0;

/// The sanitisers call this for every allocation.
extern "C" void __sanitizer_malloc_hook(const volatile void*, size_t size) {
    if (size > largestAllocation) largestAllocation = size;
}

NoHugeAllocations::NoHugeAllocations() { largestAllocation = 0; }
NoHugeAllocations::~NoHugeAllocations() { EXPECT_LT(largestAllocation, 32u << 20); }

} // namespace Tests
} // namespace Nuvak
