// Colours with one float a channel, and packed ones with one byte.
#pragma once

#include "Runtime/Math/Scalar.h"

#include <bit>
#include <cstdint>

namespace Nuvak {

struct ColorRGBA32;

struct ColorRGBAf {
    float r = 0, g = 0, b = 0, a = 1;

    static const ColorRGBAf kWhite, kBlack, kRed;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(r, "r");
        transfer.Transfer(g, "g");
        transfer.Transfer(b, "b");
        transfer.Transfer(a, "a");
    }

    static constexpr ColorRGBAf FromRGBA32(const ColorRGBA32& color);

    constexpr bool operator==(const ColorRGBAf&) const = default;
};

inline constexpr ColorRGBAf ColorRGBAf::kWhite{1, 1, 1, 1};
inline constexpr ColorRGBAf ColorRGBAf::kBlack{0, 0, 0, 1};
inline constexpr ColorRGBAf ColorRGBAf::kRed{1, 0, 0, 1};

struct ColorRGBA32 {
    uint8_t r = 0, g = 0, b = 0, a = 255;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        auto rgba = std::bit_cast<uint32_t>(*this);
        transfer.Transfer(rgba, "rgba");
        *this = std::bit_cast<ColorRGBA32>(rgba);
    }

    /// Rounded to the nearest byte.
    static constexpr ColorRGBA32 FromColorRGBAf(const ColorRGBAf& color) {
        constexpr auto toByte = [](float channel) {
            return static_cast<uint8_t>(ClampToUnitRange(channel) * 255 + 0.5f);
        };
        return {toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a)};
    }

    constexpr bool operator==(const ColorRGBA32&) const = default;
};

constexpr ColorRGBAf ColorRGBAf::FromRGBA32(const ColorRGBA32& color) {
    return {color.r / 255.0f, color.g / 255.0f, color.b / 255.0f, color.a / 255.0f};
}

constexpr ColorRGBAf operator+(const ColorRGBAf& a, const ColorRGBAf& b) {
    return {a.r + b.r, a.g + b.g, a.b + b.b, a.a + b.a};
}
constexpr ColorRGBAf operator*(const ColorRGBAf& a, const ColorRGBAf& b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}
constexpr ColorRGBAf operator*(const ColorRGBAf& color, float s) {
    return {color.r * s, color.g * s, color.b * s, color.a * s};
}

constexpr ColorRGBAf Lerp(const ColorRGBAf& a, const ColorRGBAf& b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

} // namespace Nuvak
