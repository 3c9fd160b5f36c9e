#pragma once

#include "Runtime/Math/Rectf.h"

#include <string>

namespace Nuvak {

/// Pixels on each side of a rectangle whose y grows downwards.
struct RectInsets {
    int left = 0, right = 0, top = 0, bottom = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(left, "left");
        transfer.Transfer(right, "right");
        transfer.Transfer(top, "top");
        transfer.Transfer(bottom, "bottom");
    }

    constexpr float GetHorizontal() const { return static_cast<float>(left) + static_cast<float>(right); }
    constexpr float GetVertical() const { return static_cast<float>(top) + static_cast<float>(bottom); }

    constexpr Rectf Add(const Rectf& r) const {
        return {r.x - left, r.y - top, r.width + GetHorizontal(), r.height + GetVertical()};
    }
    constexpr Rectf Remove(const Rectf& r) const {
        return {r.x + left, r.y + top, r.width - GetHorizontal(), r.height - GetVertical()};
    }

    std::string ToString() const;
    constexpr bool operator==(const RectInsets&) const = default;
};

} // namespace Nuvak
