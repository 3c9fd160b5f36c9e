#pragma once

#include "Runtime/Math/Scalar.h"
#include "Runtime/Math/Vector2f.h"

namespace Nuvak {

struct Vector3f {
    float x = 0, y = 0, z = 0;

    static const Vector3f kZero, kOne, kRight, kUp, kForward, kInfinite;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(x, "x");
        transfer.Transfer(y, "y");
        transfer.Transfer(z, "z");
    }

    constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    constexpr float LengthSquared() const { return x * x + y * y + z * z; }
    float Length() const { return std::sqrt(LengthSquared()); }

    constexpr Vector3f operator-() const { return {-x, -y, -z}; }
    constexpr Vector3f& operator+=(const Vector3f& b) { return *this = {x + b.x, y + b.y, z + b.z}; }
    constexpr Vector3f& operator-=(const Vector3f& b) { return *this = {x - b.x, y - b.y, z - b.z}; }
    constexpr Vector3f& operator*=(float s) { return *this = {x * s, y * s, z * s}; }
    constexpr Vector3f& operator/=(float s) { return *this = {x / s, y / s, z / s}; }
    constexpr bool operator==(const Vector3f&) const = default;
};

inline constexpr Vector3f Vector3f::kZero{0, 0, 0};
inline constexpr Vector3f Vector3f::kOne{1, 1, 1};
inline constexpr Vector3f Vector3f::kRight{1, 0, 0};
inline constexpr Vector3f Vector3f::kUp{0, 1, 0};
inline constexpr Vector3f Vector3f::kForward{0, 0, 1};
inline constexpr Vector3f Vector3f::kInfinite{kInfinity, kInfinity, kInfinity};

constexpr Vector3f operator+(const Vector3f& a, const Vector3f& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vector3f operator-(const Vector3f& a, const Vector3f& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vector3f operator*(const Vector3f& v, float s) { return {v.x * s, v.y * s, v.z * s}; }
constexpr Vector3f operator*(float s, const Vector3f& v) { return v * s; }
constexpr Vector3f operator/(const Vector3f& v, float s) { return {v.x / s, v.y / s, v.z / s}; }

constexpr float Dot(const Vector3f& a, const Vector3f& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vector3f Cross(const Vector3f& a, const Vector3f& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Distance(const Vector3f& a, const Vector3f& b) { return (a - b).Length(); }

// By component.
constexpr Vector3f Scale(const Vector3f& a, const Vector3f& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr Vector3f Min(const Vector3f& a, const Vector3f& b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
constexpr Vector3f Max(const Vector3f& a, const Vector3f& b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
inline Vector3f Abs(const Vector3f& v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }

constexpr Vector3f Lerp(const Vector3f& a, const Vector3f& b, float t) { return a + (b - a) * t; }

/// For vectors that are known to have a length.
inline Vector3f Normalize(const Vector3f& v) { return v / v.Length(); }
/// Zero for a vector no longer than the epsilon.
inline Vector3f NormalizeSafe(const Vector3f& v) {
    const float length = v.Length();
    return length > kMathEpsilon ? v / length : Vector3f::kZero;
}

/// Any unit vector perpendicular to the unit vector `v`.
Vector3f PerpendicularUnitVector(const Vector3f& v);

/// Makes `a` a unit vector and `b` the unit vector nearest to it that is perpendicular to `a`. Vectors too short or too
/// parallel to say a direction get one.
void OrthonormalizeVectors(Vector3f& a, Vector3f& b);

} // namespace Nuvak
