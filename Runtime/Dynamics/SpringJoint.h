#pragma once

#include "Runtime/Dynamics/Joint.h"

namespace Nuvak {

/// Pulls the anchor back when it is nearer to where it started than one distance, or farther than another.
class SpringJoint : public Joint {
    DECLARE_CLASS(SpringJoint, Joint)
private:
    void Describe(JointSettings& joint) const override;

    float m_Spring = 2;
    float m_Damper = 0.2f;
    float m_MinDistance = 0;
    float m_MaxDistance = 0.5f;
};

} // namespace Nuvak
