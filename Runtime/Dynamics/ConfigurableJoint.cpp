#include "Runtime/Dynamics/ConfigurableJoint.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

void ConfigurableJoint::Describe(JointSettings& joint) const {
    joint.linearMotion[0] = m_XMotion;
    joint.linearMotion[1] = m_YMotion;
    joint.linearMotion[2] = m_ZMotion;
    joint.twistMotion = m_AngularXMotion;
    joint.swing1Motion = m_AngularYMotion;
    joint.swing2Motion = m_AngularZMotion;

    joint.linearLimit = m_LinearLimit;
    SetTwistLimits(joint, m_LowAngularXLimit, m_HighAngularXLimit);
    joint.swing1Limit = ToRadians(m_AngularYLimit);
    joint.swing2Limit = ToRadians(m_AngularZLimit);

    joint.linearDrive[0] = m_XDrive;
    joint.linearDrive[1] = m_YDrive;
    joint.linearDrive[2] = m_ZDrive;
    joint.targetPosition = m_TargetPosition;
    joint.targetVelocity = m_TargetVelocity;

    joint.twistDrive = m_AngularXDrive;
    joint.swingDrive = m_AngularYZDrive;
    joint.slerpDrive = m_SlerpDrive;
    joint.useSlerpDrive = m_RotationDriveMode != RotationDriveMode::XYAndZ;
    joint.targetRotation = NormalizeSafe(m_TargetRotation);
    joint.targetAngularVelocity = m_TargetAngularVelocity;
}

void ConfigurableJoint::SetSecondaryAxis(const Vector3f& axis) {
    m_SecondaryAxis = axis;
    UpdateAxes();
}

void ConfigurableJoint::SetLinearLimit(const SoftJointLimit& limit) {
    m_LinearLimit = limit;
    Change([&](JointSettings& joint) { joint.linearLimit = limit; });
}

void ConfigurableJoint::SetTargetPosition(const Vector3f& position) {
    m_TargetPosition = position;
    Change([&](JointSettings& joint) { joint.targetPosition = position; });
}

void ConfigurableJoint::SetTargetRotation(const Quaternionf& rotation) {
    m_TargetRotation = rotation;
    Change([&](JointSettings& joint) { joint.targetRotation = NormalizeSafe(rotation); });
}

template <class TransferFunction> void ConfigurableJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    TransferAnchorAndAxis(transfer);
    transfer.Transfer(m_SecondaryAxis, "m_SecondaryAxis");
    transfer.Transfer(m_XMotion, "m_XMotion");
    transfer.Transfer(m_YMotion, "m_YMotion");
    transfer.Transfer(m_ZMotion, "m_ZMotion");
    transfer.Transfer(m_AngularXMotion, "m_AngularXMotion");
    transfer.Transfer(m_AngularYMotion, "m_AngularYMotion");
    transfer.Transfer(m_AngularZMotion, "m_AngularZMotion");
    transfer.Transfer(m_LinearLimit, "m_LinearLimit");
    transfer.Transfer(m_LowAngularXLimit, "m_LowAngularXLimit");
    transfer.Transfer(m_HighAngularXLimit, "m_HighAngularXLimit");
    transfer.Transfer(m_AngularYLimit, "m_AngularYLimit");
    transfer.Transfer(m_AngularZLimit, "m_AngularZLimit");
    transfer.Transfer(m_TargetPosition, "m_TargetPosition");
    transfer.Transfer(m_TargetVelocity, "m_TargetVelocity");
    transfer.Transfer(m_XDrive, "m_XDrive");
    transfer.Transfer(m_YDrive, "m_YDrive");
    transfer.Transfer(m_ZDrive, "m_ZDrive");
    transfer.Transfer(m_TargetRotation, "m_TargetRotation");
    transfer.Transfer(m_TargetAngularVelocity, "m_TargetAngularVelocity");
    transfer.Transfer(m_RotationDriveMode, "m_RotationDriveMode");
    transfer.Transfer(m_AngularXDrive, "m_AngularXDrive");
    transfer.Transfer(m_AngularYZDrive, "m_AngularYZDrive");
    transfer.Transfer(m_SlerpDrive, "m_SlerpDrive");
    transfer.Transfer(m_ProjectionMode, "m_ProjectionMode");
    transfer.Transfer(m_ProjectionDistance, "m_ProjectionDistance");
    transfer.Transfer(m_ProjectionAngle, "m_ProjectionAngle");
    transfer.Transfer(m_ConfiguredInWorldSpace, "m_ConfiguredInWorldSpace");
    transfer.Align();
    TransferBreakLimits(transfer);
}

IMPLEMENT_CLASS(ConfigurableJoint)

} // namespace Nuvak
