#pragma once

#include "Runtime/Dynamics/Joint.h"

namespace Nuvak {

/// The ball and socket of ragdolls. The body twists about the axis between two limits, and swings to both sides: by
/// swing 1 about the swing axis, by swing 2 about the third one. Limits are in degrees.
class CharacterJoint : public Joint {
    DECLARE_CLASS(CharacterJoint, Joint)
public:
    void SetSwingAxis(const Vector3f& axis);

    SoftJointLimit GetLowTwistLimit() const { return m_LowTwistLimit; }
    void SetLowTwistLimit(const SoftJointLimit& limit);
    SoftJointLimit GetHighTwistLimit() const { return m_HighTwistLimit; }
    void SetHighTwistLimit(const SoftJointLimit& limit);
    SoftJointLimit GetSwing1Limit() const { return m_Swing1Limit; }
    void SetSwing1Limit(const SoftJointLimit& limit);
    SoftJointLimit GetSwing2Limit() const { return m_Swing2Limit; }
    void SetSwing2Limit(const SoftJointLimit& limit);

    void CheckConsistency() override;

private:
    void Describe(JointSettings& joint) const override;
    Vector3f GetNormal(const Vector3f&) const override { return m_SwingAxis; }
    void UpdateTwistLimits();

    Vector3f m_SwingAxis = Vector3f::kUp;
    SoftJointLimit m_LowTwistLimit = {.limit = -20};
    SoftJointLimit m_HighTwistLimit = {.limit = 70};
    SoftJointLimit m_Swing1Limit = {.limit = 40};
    SoftJointLimit m_Swing2Limit;
};

} // namespace Nuvak
