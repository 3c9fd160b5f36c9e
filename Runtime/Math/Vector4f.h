#pragma once

namespace Nuvak {

struct Vector4f {
    float x = 0, y = 0, z = 0, w = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(x, "x");
        transfer.Transfer(y, "y");
        transfer.Transfer(z, "z");
        transfer.Transfer(w, "w");
    }

    constexpr Vector4f operator-() const { return {-x, -y, -z, -w}; }
    constexpr bool operator==(const Vector4f&) const = default;
};

constexpr Vector4f operator+(const Vector4f& a, const Vector4f& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Vector4f operator-(const Vector4f& a, const Vector4f& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Vector4f operator*(const Vector4f& v, float s) { return {v.x * s, v.y * s, v.z * s, v.w * s}; }
constexpr Vector4f operator*(float s, const Vector4f& v) { return v * s; }

constexpr float Dot(const Vector4f& a, const Vector4f& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }

} // namespace Nuvak
