// Boxes, balls and capsules. Sizes and centres are in the transform's space, so its scale applies; round shapes stay
// round and take the greatest scale. A new one fits itself around what its game object draws.
#pragma once

#include "Runtime/Dynamics/Collider.h"

namespace Nuvak {

class BoxCollider : public Collider {
    DECLARE_CLASS(BoxCollider, Collider)
public:
    const Vector3f& GetSize() const { return m_Size; }
    void SetSize(const Vector3f& size);
    const Vector3f& GetCenter() const { return m_Center; }
    void SetCenter(const Vector3f& center);

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetLocalPose() const override { return {m_Center, {}}; }

    Vector3f m_Size = Vector3f::kOne;
    Vector3f m_Center;
};

class SphereCollider : public Collider {
    DECLARE_CLASS(SphereCollider, Collider)
public:
    float GetRadius() const { return m_Radius; }
    void SetRadius(float radius);
    void SetCenter(const Vector3f& center);
    /// Also without a shape.
    AABB GetBounds() const override;

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetLocalPose() const override { return {m_Center, {}}; }
    float GetScaledRadius(const Transform& transform) const;

    float m_Radius = 0.5f;
    Vector3f m_Center;
};

/// Its height takes the scale along y and its radius that along x or z, whichever way it lies.
class CapsuleCollider : public Collider {
    DECLARE_CLASS(CapsuleCollider, Collider)
public:
    float GetRadius() const { return m_Radius; }
    /// The middle piece keeps its length until the height or the scale changes.
    void SetRadius(float radius);
    /// With both caps.
    float GetHeight() const { return m_Height; }
    void SetHeight(float height);
    /// The axis along which it lies: 0, 1 or 2.
    void SetDirection(int direction);
    const Vector3f& GetCenter() const { return m_Center; }
    void SetCenter(const Vector3f& center);

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetLocalPose() const override;

    float m_Radius = 0.5f;
    float m_Height = 1;
    int m_Direction = 1;
    Vector3f m_Center;
};

/// `height` is that of the whole capsule.
CapsuleGeometry MakeScaledCapsule(float radius, float height, const Vector3f& scale);

} // namespace Nuvak
