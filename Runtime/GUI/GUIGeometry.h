// Small things that the GUI does with rectangles. Its y grows downwards.
#pragma once

#include "Runtime/GUI/RectInsets.h"
#include "Runtime/Math/Vector2f.h"

#include <cmath>

namespace Nuvak {

inline float RoundToPixel(float value) { return std::floor(value + 0.5f); }
inline Vector2f RoundToPixel(Vector2f point) { return {RoundToPixel(point.x), RoundToPixel(point.y)}; }

/// Rectangles that touch before do so afterwards.
inline Rectf RoundEdges(const Rectf& rect) {
    const float x = RoundToPixel(rect.x), y = RoundToPixel(rect.y);
    return {x, y, RoundToPixel(rect.MaxX()) - x, RoundToPixel(rect.MaxY()) - y};
}

constexpr Vector2f GetCorner(const Rectf& rect) { return {rect.x, rect.y}; }
constexpr Vector2f GetSize(const Rectf& rect) { return {rect.width, rect.height}; }
constexpr Rectf MakeRect(Vector2f corner, Vector2f size) { return {corner.x, corner.y, size.x, size.y}; }
constexpr Rectf Moved(const Rectf& rect, Vector2f way) { return MakeRect(GetCorner(rect) + way, GetSize(rect)); }
constexpr bool Contains(const Rectf& rect, Vector2f point) { return rect.Contains(point.x, point.y); }

/// One of the two directions, for code that is the same in both: `rect.*axis.length`.
struct GUIAxis {
    float Vector2f::*component;
    float Rectf::*start;
    float Rectf::*length;
    int RectInsets::*before;
    int RectInsets::*after;

    constexpr float Sum(const RectInsets& insets) const {
        return static_cast<float>(insets.*before) + static_cast<float>(insets.*after);
    }
    constexpr bool operator==(const GUIAxis&) const = default;
};

inline constexpr GUIAxis kHorizontalAxis = {&Vector2f::x, &Rectf::x, &Rectf::width, &RectInsets::left,
                                            &RectInsets::right};
inline constexpr GUIAxis kVerticalAxis = {&Vector2f::y, &Rectf::y, &Rectf::height, &RectInsets::top,
                                          &RectInsets::bottom};

} // namespace Nuvak
