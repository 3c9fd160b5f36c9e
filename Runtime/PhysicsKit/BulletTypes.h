// Between our values and Bullet's, whose btScalar is a double on some systems. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <LinearMath/btAlignedObjectArray.h>
#include <LinearMath/btTransform.h>

#include <span>

namespace Nuvak {

inline btVector3 ToBullet(const Vector3f& v) { return {v.x, v.y, v.z}; }
inline btQuaternion ToBullet(const Quaternionf& q) { return {q.x, q.y, q.z, q.w}; }
inline btTransform ToBullet(const PhysicsPose& pose) {
    return btTransform(ToBullet(pose.rotation), ToBullet(pose.position));
}

inline Vector3f FromBullet(const btVector3& v) {
    return {static_cast<float>(v.x()), static_cast<float>(v.y()), static_cast<float>(v.z())};
}
inline Quaternionf FromBullet(const btQuaternion& q) {
    return {static_cast<float>(q.x()), static_cast<float>(q.y()), static_cast<float>(q.z()), static_cast<float>(q.w())};
}
inline PhysicsPose FromBullet(const btTransform& transform) {
    return {FromBullet(transform.getOrigin()), FromBullet(transform.getRotation())};
}

/// A vector's x, y, z and padding, where they stand. The processor reckons with all of them at once.
using Axes [[gnu::vector_size(4 * sizeof(btScalar)), gnu::aligned(alignof(btScalar)), gnu::may_alias]] = btScalar;

inline const Axes& AxesOf(const btVector3& v) { return reinterpret_cast<const Axes&>(v.m_floats); }
inline Axes& AxesOf(btVector3& v) { return reinterpret_cast<Axes&>(v.m_floats); }

inline bool IsZero(const Axes& v) { return v[0] == 0 && v[1] == 0 && v[2] == 0; }

inline btScalar Dot(const Axes& a, const Axes& b) {
    const Axes products = a * b;
    return products[0] + products[1] + products[2];
}
inline Axes Cross(const Axes& a, const Axes& b) {
    const Axes turned = a * __builtin_shufflevector(b, b, 1, 2, 0, 3) - __builtin_shufflevector(a, a, 1, 2, 0, 3) * b;
    return __builtin_shufflevector(turned, turned, 1, 2, 0, 3);
}

template <class T> std::span<T> AsSpan(btAlignedObjectArray<T>& array) {
    return {array.size() > 0 ? &array[0] : nullptr, static_cast<size_t>(array.size())};
}

} // namespace Nuvak
