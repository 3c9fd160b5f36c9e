#include "Runtime/Dynamics/SpringJoint.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

void SpringJoint::Describe(JointSettings& joint) const {
    std::ranges::fill(joint.linearMotion, JointMotion::Limited);
    joint.twistMotion = joint.swing1Motion = joint.swing2Motion = JointMotion::Free;
    joint.leastDistance = std::min(m_MinDistance, m_MaxDistance);
    joint.linearLimit = {.limit = std::max(m_MinDistance, m_MaxDistance), .spring = m_Spring, .damper = m_Damper};
}

template <class TransferFunction> void SpringJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    TransferAnchor(transfer);
    transfer.Transfer(m_Spring, "m_Spring");
    transfer.Transfer(m_Damper, "m_Damper");
    transfer.Transfer(m_MinDistance, "m_MinDistance");
    transfer.Transfer(m_MaxDistance, "m_MaxDistance");
    TransferBreakLimits(transfer);
}

IMPLEMENT_CLASS(SpringJoint)

} // namespace Nuvak
