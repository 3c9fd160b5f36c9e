#include "Runtime/Dynamics/CharacterJoint.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

void CharacterJoint::CheckConsistency() {
    Super::CheckConsistency();
    for (float* twist : {&m_LowTwistLimit.limit, &m_HighTwistLimit.limit}) *twist = std::clamp(*twist, -180.0f, 180.0f);
    for (float* swing : {&m_Swing1Limit.limit, &m_Swing2Limit.limit}) *swing = std::clamp(*swing, 0.0f, 180.0f);
}

void CharacterJoint::Describe(JointSettings& joint) const {
    joint.twistMotion = joint.swing1Motion = joint.swing2Motion = JointMotion::Limited;
    SetTwistLimits(joint, m_LowTwistLimit, m_HighTwistLimit);
    joint.swing1Limit = ToRadians(m_Swing1Limit);
    joint.swing2Limit = ToRadians(m_Swing2Limit);
}

void CharacterJoint::SetSwingAxis(const Vector3f& axis) {
    m_SwingAxis = axis;
    UpdateAxes();
}

void CharacterJoint::SetLowTwistLimit(const SoftJointLimit& limit) {
    m_LowTwistLimit = limit;
    UpdateTwistLimits();
}

void CharacterJoint::SetHighTwistLimit(const SoftJointLimit& limit) {
    m_HighTwistLimit = limit;
    UpdateTwistLimits();
}

void CharacterJoint::UpdateTwistLimits() {
    Change([this](JointSettings& joint) { SetTwistLimits(joint, m_LowTwistLimit, m_HighTwistLimit); });
}

void CharacterJoint::SetSwing1Limit(const SoftJointLimit& limit) {
    m_Swing1Limit = limit;
    Change([&](JointSettings& joint) { joint.swing1Limit = ToRadians(limit); });
}

void CharacterJoint::SetSwing2Limit(const SoftJointLimit& limit) {
    m_Swing2Limit = limit;
    Change([&](JointSettings& joint) { joint.swing2Limit = ToRadians(limit); });
}

template <class TransferFunction> void CharacterJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    TransferAnchorAndAxis(transfer);
    transfer.Transfer(m_SwingAxis, "m_SwingAxis");
    transfer.Transfer(m_LowTwistLimit, "m_LowTwistLimit");
    transfer.Transfer(m_HighTwistLimit, "m_HighTwistLimit");
    transfer.Transfer(m_Swing1Limit, "m_Swing1Limit");
    transfer.Transfer(m_Swing2Limit, "m_Swing2Limit");
    TransferBreakLimits(transfer);
}

IMPLEMENT_CLASS(CharacterJoint)

} // namespace Nuvak
