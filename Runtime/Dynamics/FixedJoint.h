#pragma once

#include "Runtime/Dynamics/Joint.h"

namespace Nuvak {

/// Welds two bodies together.
class FixedJoint : public Joint {
    DECLARE_CLASS(FixedJoint, Joint)
};

} // namespace Nuvak
