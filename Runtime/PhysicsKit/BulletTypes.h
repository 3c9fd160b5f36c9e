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

template <class T> std::span<T> AsSpan(btAlignedObjectArray<T>& array) {
    return {array.size() > 0 ? &array[0] : nullptr, static_cast<size_t>(array.size())};
}

} // namespace Nuvak
