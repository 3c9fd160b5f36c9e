#pragma once

#include <cmath>

namespace Nuvak {

struct Vector2f {
    float x = 0, y = 0;

    static const Vector2f kZero, kOne;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(x, "x");
        transfer.Transfer(y, "y");
    }

    constexpr float LengthSquared() const { return x * x + y * y; }
    float Length() const { return std::sqrt(LengthSquared()); }

    constexpr Vector2f operator-() const { return {-x, -y}; }
    constexpr Vector2f& operator+=(Vector2f b) { return *this = {x + b.x, y + b.y}; }
    constexpr Vector2f& operator-=(Vector2f b) { return *this = {x - b.x, y - b.y}; }
    constexpr Vector2f& operator*=(float s) { return *this = {x * s, y * s}; }
    constexpr Vector2f& operator/=(float s) { return *this = {x / s, y / s}; }
};

inline constexpr Vector2f Vector2f::kZero{0, 0};
inline constexpr Vector2f Vector2f::kOne{1, 1};

constexpr Vector2f operator+(Vector2f a, Vector2f b) { return a += b; }
constexpr Vector2f operator-(Vector2f a, Vector2f b) { return a -= b; }
constexpr Vector2f operator*(Vector2f v, float s) { return v *= s; }
constexpr Vector2f operator*(float s, Vector2f v) { return v *= s; }
constexpr Vector2f operator/(Vector2f v, float s) { return v /= s; }

/// Points of the plane are equal when only rounding tells them apart.
constexpr bool operator==(Vector2f a, Vector2f b) { return (a - b).LengthSquared() < 9.99999944e-11f; }

constexpr float Dot(Vector2f a, Vector2f b) { return a.x * b.x + a.y * b.y; }

} // namespace Nuvak
