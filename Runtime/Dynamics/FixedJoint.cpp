#include "Runtime/Dynamics/FixedJoint.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void FixedJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    TransferBreakLimits(transfer);
}

IMPLEMENT_CLASS(FixedJoint)

} // namespace Nuvak
