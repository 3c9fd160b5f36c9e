#pragma once

#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

struct Ray {
    Vector3f origin;
    Vector3f direction = Vector3f::kForward; ///< of length 1

    constexpr Vector3f GetPoint(float distance) const { return origin + direction * distance; }
};

} // namespace Nuvak
