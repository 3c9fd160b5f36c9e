// What every value from outside the room goes through. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"
#include "Runtime/Utilities/LogReporter.h"

#include <cmath>

namespace Nuvak {

/// Greater values count as infinite: they would become so in the next step.
inline bool IsFinite(float value) { return std::abs(value) < 1e15f; }
inline bool IsFinite(const Vector3f& v) { return IsFinite(v.x) && IsFinite(v.y) && IsFinite(v.z); }
inline bool IsFinite(const Quaternionf& q) { return IsFinite(q.x) && IsFinite(q.y) && IsFinite(q.z) && IsFinite(q.w); }
inline bool IsFinite(const PhysicsPose& pose) { return IsFinite(pose.position) && IsFinite(pose.rotation); }

/// Whether all values can be used. Says so when not.
template <class... Values> bool Check(const Values&... values) {
    if ((IsFinite(values) && ...)) return true;
    ReportMessage("Invalid parameter because it was infinity or nan.");
    return false;
}

inline bool CheckLayer(int layer) {
    if (layer >= 0 && layer < kLayerCount) return true;
    ReportMessage("A layer of a shape must be between 0 and 31.");
    return false;
}

inline bool IsAmount(float value) { return value >= 0 && IsFinite(value); }

inline bool IsPositive(float value) { return value > 0 && IsFinite(value); }

} // namespace Nuvak
