#include "Runtime/Dynamics/HingeJoint.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void JointMotor::Transfer(TransferFunction& transfer) {
    transfer.Transfer(targetVelocity, "targetVelocity");
    transfer.Transfer(force, "force");
    transfer.Transfer(freeSpin, "freeSpin");
}

template <class TransferFunction> void JointLimits::Transfer(TransferFunction& transfer) {
    transfer.Transfer(min, "min");
    transfer.Transfer(max, "max");
    transfer.Transfer(minBounce, "minBounce");
    transfer.Transfer(maxBounce, "maxBounce");
}

void HingeJoint::Describe(JointSettings& joint) const {
    joint.twistMotion = m_UseLimits ? JointMotion::Limited : JointMotion::Free;
    if (m_UseLimits) SetTwistLimits(joint, {m_Limits.min, m_Limits.minBounce}, {m_Limits.max, m_Limits.maxBounce});
    if (m_UseSpring) {
        joint.twistDrive = {kDrivePosition, m_Spring.spring, m_Spring.damper};
        joint.targetRotation = AxisAngleToQuaternion(Vector3f::kRight, DegreesToRadians(m_Spring.targetPosition));
    }
    if (m_UseMotor)
        joint.twistMotor = {true, DegreesToRadians(m_Motor.targetVelocity), m_Motor.force, m_Motor.freeSpin != 0};
}

void HingeJoint::SetSpring(const JointSpring& spring) {
    m_UseSpring = true;
    m_Spring = spring;
    Change([this](JointSettings& joint) { Describe(joint); });
}

void HingeJoint::SetMotor(const JointMotor& motor) {
    m_UseMotor = true;
    m_Motor = motor;
    Change([this](JointSettings& joint) { Describe(joint); });
}

template <class TransferFunction> void HingeJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    TransferAnchorAndAxis(transfer);
    transfer.Transfer(m_UseSpring, "m_UseSpring");
    transfer.Align();
    transfer.Transfer(m_Spring, "m_Spring");
    transfer.Transfer(m_UseMotor, "m_UseMotor");
    transfer.Align();
    transfer.Transfer(m_Motor, "m_Motor");
    transfer.Transfer(m_UseLimits, "m_UseLimits");
    transfer.Align();
    transfer.Transfer(m_Limits, "m_Limits");
    TransferBreakLimits(transfer);
}

IMPLEMENT_CLASS(HingeJoint)

} // namespace Nuvak
