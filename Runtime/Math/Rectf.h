#pragma once

#include <algorithm>

namespace Nuvak {

struct Rectf {
    float x = 0, y = 0, width = 0, height = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(x, "x");
        transfer.Transfer(y, "y");
        transfer.Transfer(width, "width");
        transfer.Transfer(height, "height");
    }

    constexpr float MaxX() const { return x + width; }
    constexpr float MaxY() const { return y + height; }

    /// The near edges belong to the rectangle, the far ones don't.
    constexpr bool Contains(float pointX, float pointY) const {
        return pointX >= x && pointX < MaxX() && pointY >= y && pointY < MaxY();
    }

    constexpr bool operator==(const Rectf&) const = default;
};

/// Cuts `rect` to its part inside `clip`, which is empty when they don't touch.
constexpr void ClipRectToRect(Rectf& rect, const Rectf& clip) {
    const float maxX = std::min(rect.MaxX(), clip.MaxX());
    const float maxY = std::min(rect.MaxY(), clip.MaxY());
    rect.x = std::max(rect.x, clip.x);
    rect.y = std::max(rect.y, clip.y);
    rect.width = std::max(maxX - rect.x, 0.0f);
    rect.height = std::max(maxY - rect.y, 0.0f);
}

} // namespace Nuvak
