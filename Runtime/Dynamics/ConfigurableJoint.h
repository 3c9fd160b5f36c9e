#pragma once

#include "Runtime/Dynamics/Joint.h"

namespace Nuvak {

enum class RotationDriveMode { XYAndZ, Slerp };
enum class JointProjectionMode { None, PositionAndRotation, PositionOnly };

/// A joint whose six motions are each locked, limited or free, and may be driven. X is the axis, Y the secondary axis
/// and Z the third one. Angular limits are in degrees, angular velocities in radians a second.
class ConfigurableJoint : public Joint {
    DECLARE_CLASS(ConfigurableJoint, Joint)
public:
    void SetSecondaryAxis(const Vector3f& axis);

    /// How far the anchors may part in the directions that are limited.
    SoftJointLimit GetLinearLimit() const { return m_LinearLimit; }
    void SetLinearLimit(const SoftJointLimit& limit);

    // Where the drives pull to.
    void SetTargetPosition(const Vector3f& position);
    void SetTargetRotation(const Quaternionf& rotation);

private:
    void Describe(JointSettings& joint) const override;
    Vector3f GetNormal(const Vector3f&) const override { return m_SecondaryAxis; }
    bool HasWorldAxes() const override { return m_ConfiguredInWorldSpace; }

    Vector3f m_SecondaryAxis = Vector3f::kUp;
    JointMotion m_XMotion = JointMotion::Free;
    JointMotion m_YMotion = JointMotion::Free;
    JointMotion m_ZMotion = JointMotion::Free;
    JointMotion m_AngularXMotion = JointMotion::Free;
    JointMotion m_AngularYMotion = JointMotion::Free;
    JointMotion m_AngularZMotion = JointMotion::Free;
    SoftJointLimit m_LinearLimit;
    SoftJointLimit m_LowAngularXLimit, m_HighAngularXLimit, m_AngularYLimit, m_AngularZLimit;
    Vector3f m_TargetPosition, m_TargetVelocity;
    JointDrive m_XDrive, m_YDrive, m_ZDrive;
    Quaternionf m_TargetRotation;
    Vector3f m_TargetAngularVelocity;
    RotationDriveMode m_RotationDriveMode =
        RotationDriveMode::XYAndZ; // the slerp drive takes the place of the other two
    JointDrive m_AngularXDrive, m_AngularYZDrive, m_SlerpDrive;
    // Only stored: the solver never moves bodies into place by force.
    JointProjectionMode m_ProjectionMode = JointProjectionMode::None;
    float m_ProjectionDistance = 0.1f;
    float m_ProjectionAngle = 5;
    bool m_ConfiguredInWorldSpace = false;
};

} // namespace Nuvak
