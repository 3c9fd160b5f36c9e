// Five colours at even steps, and what lies between them.
#pragma once

#include "Runtime/Math/Color.h"

#include <array>

namespace Nuvak {

/// `weight` goes from 0 to 255 and so never quite reaches `to`.
constexpr ColorRGBA32 Blend(ColorRGBA32 from, ColorRGBA32 to, uint32_t weight) {
    // Two channels at a time, with a byte of room above each.
    constexpr uint32_t kEveryOther = 0x00ff00ff;
    const auto blendTwo = [weight](uint32_t a, uint32_t b) {
        return ((a & kEveryOther) * (256 - weight) + (b & kEveryOther) * weight) >> 8 & kEveryOther;
    };
    const auto a = std::bit_cast<uint32_t>(from), b = std::bit_cast<uint32_t>(to);
    return std::bit_cast<ColorRGBA32>(blendTwo(a, b) | blendTwo(a >> 8, b >> 8) << 8);
}

struct Gradient {
    static constexpr size_t kKeyCount = 5;
    std::array<ColorRGBA32, kKeyCount> keys;

    /// `t` goes from 0 to 1.
    constexpr ColorRGBA32 Evaluate(float t) const {
        const auto fixedPoint = static_cast<uint32_t>(t * 0x3ffff);
        const uint32_t key = fixedPoint >> 16;
        return Blend(keys[key], keys[key + 1], fixedPoint >> 8 & 0xff);
    }

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        static constexpr const char* kNames[] = {"m_Color[0]", "m_Color[1]", "m_Color[2]", "m_Color[3]", "m_Color[4]"};
        for (size_t i = 0; i < kKeyCount; ++i) transfer.Transfer(keys[i], kNames[i]);
    }
};

} // namespace Nuvak
