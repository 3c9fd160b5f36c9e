#pragma once

#include "Runtime/Dynamics/Collider.h"

namespace Nuvak {

/// A line that hangs down from its centre, along the transform's y axis. It adds nothing to its body's mass.
class RaycastCollider : public Collider {
    DECLARE_CLASS(RaycastCollider, Collider)
public:
    void SetLength(float length);
    void SetCenter(const Vector3f& center);

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetLocalPose() const override;

    Vector3f m_Center;
    float m_Length = 1;
};

} // namespace Nuvak
