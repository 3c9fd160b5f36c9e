// A flipper is a spring whose target changes, a crane a motor whose velocity does:
//
//     void Flipper::Update() { GetComponent<HingeJoint>()->SetSpring({500, 20, Input::GetKey("space") ? 50.0f : 0}); }
//
// Angles are in degrees, but `spring` and `damper` are torques for each radian.
#pragma once

#include "Runtime/Dynamics/Joint.h"

namespace Nuvak {

struct JointSpring {
    float spring = 0;
    float damper = 0;
    float targetPosition = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(spring, "spring");
        transfer.Transfer(damper, "damper");
        transfer.Transfer(targetPosition, "targetPosition");
    }
};

struct JointMotor {
    float targetVelocity = 0;
    float force = 0;
    int freeSpin = 0; ///< unless 0, it never slows a faster turn down

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

struct JointLimits {
    float min = 0, max = 0;
    float minBounce = 0, maxBounce = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
};

/// Lets a body turn about the axis. Spring, motor and limits may all be on together.
class HingeJoint : public Joint {
    DECLARE_CLASS(HingeJoint, Joint)
public:
    // Each is on from then on.
    void SetSpring(const JointSpring& spring);
    void SetMotor(const JointMotor& motor);

private:
    void Describe(JointSettings& joint) const override;

    bool m_UseSpring = false;
    JointSpring m_Spring;
    bool m_UseMotor = false;
    JointMotor m_Motor;
    bool m_UseLimits = false;
    JointLimits m_Limits;
};

} // namespace Nuvak
