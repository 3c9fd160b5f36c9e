#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// Marks a box for tools that work out what can be seen from where. The player only keeps it.
class OcclusionArea : public Component {
    DECLARE_CLASS(OcclusionArea, Component)
    Vector3f m_Size = Vector3f::kOne;
    Vector3f m_Center;
    bool m_IsViewVolume = true;
    bool m_IsTargetVolume = true;
    int m_TargetResolution = 0;
};

} // namespace Nuvak
