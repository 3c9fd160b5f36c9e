// What becomes of a time that lies outside the range of a curve or a clip.
#pragma once

#include <cmath>

namespace Nuvak {

enum class WrapMode : int {
    Default = 0, ///< of a clip: its player's mode applies; of a player: once, without holding the time at the end
    Once = 1,
    Loop = 2,
    PingPong = 4,
    ClampForever = 8, ///< holds the last pose, and never ends
};

/// In seconds.
struct TimeRange {
    float start = 0, end = 0;

    constexpr float GetLength() const { return end - start; }
    constexpr bool operator==(const TimeRange&) const = default;
};

/// Runs from 0 to `length` again and again. Without a length it stays at 0.
template <class T> T Repeat(T time, T length) { return length > 0 ? time - length * std::floor(time / length) : 0; }
/// Runs from 0 to `length` and back.
template <class T> T PingPong(T time, T length) { return length - std::abs(Repeat(time, 2 * length) - length); }

inline float WrapTime(float time, TimeRange range, WrapMode mode) {
    if (time >= range.start && time < range.end) return time;
    switch (mode) {
    case WrapMode::Loop: return range.start + Repeat(time - range.start, range.GetLength());
    case WrapMode::PingPong: return range.start + PingPong(time - range.start, range.GetLength());
    case WrapMode::Once:
    case WrapMode::ClampForever: return time < range.start ? range.start : range.end;
    default: return time;
    }
}

} // namespace Nuvak
