// What the finders of contacts share. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/ConvexSolid.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Nuvak {

/// What lies on one thing has sunk in a little, and so faces the side of the next one with a narrow strip. That mustn't
/// stop it, so strips along an edge don't count up to this part of the shape's size.
inline constexpr float kLip = 0.01f;

/// By this part of the smaller solid's size, a steadier kind of contact may be worse than another, and still is taken.
/// So what lies keeps its contacts from step to step. With less, the foot of a ramp would stop what glides.
inline constexpr float kSolidHeadStart = 0.005f;
/// The same on a mesh, of half the size. With more, a crate across a bend of the ground would never fall asleep.
inline constexpr float kMeshHeadStart = 0.002f;

/// The sine of the angle below which two edges give no direction across both.
inline constexpr float kCrossingSine = 0.05f;

/// A ball, or a ball drawn along a line: a capsule.
struct Round {
    static bool Is(const btConvexShape& shape);
    Round(const btConvexShape& shape, const btTransform& pose);

    btVector3 ends[2];
    btScalar radius;
};

/// Whether a capsule lies along another one or an edge, and so touches it from one place to another.
bool AreAlong(const btVector3& first, const btVector3& second);
btVector3 ClosestOnLine(const btVector3& start, const btVector3& end, const btVector3& point);
/// Where on the first line, from 0 to 1, the second one comes nearest.
float ClosestApproach(const btVector3& a0, const btVector3& a1, const btVector3& b0, const btVector3& b1);

/// How far apart two things are in a direction, and by how much they come nearer in a step.
struct Clearance {
    btScalar distance;
    btScalar approach = 0;

    /// In which of two directions they touch: where they are apart in both, in the one in which they meet last.
    bool Outlasts(const Clearance& other) const {
        if (std::min({distance, approach, other.distance, other.approach}) > 0)
            return distance * other.approach > other.distance * approach;
        return distance > other.distance;
    }
};

/// The part of a motion after which two balls meet that are apart before it, or more than 1.
template <class Real> Real FindMeeting(const btVector3& apart, const btVector3& motion, Real radii) {
    const auto dot = [](const btVector3& a, const btVector3& b) {
        return Real(a.x()) * b.x() + Real(a.y()) * b.y() + Real(a.z()) * b.z();
    };
    const Real approach = -dot(apart, motion), gap = dot(apart, apart) - radii * radii;
    const Real root = approach * approach - dot(motion, motion) * gap;
    return gap > 0 && approach > 0 && root >= 0 ? gap / (approach + std::sqrt(root)) : 2;
}

/// The part of a face that lies over another one.
class ContactPolygon {
public:
    template <class Corners> void Take(const Corners& corners) { m_Points.assign(corners.begin(), corners.end()); }
    void Take(const ConvexSolid& solid, const ConvexSolid::Face& face);

    /// Cuts off what lies behind a plane, and all of it when no more than a strip is left. `depth` says how far the
    /// face reaches that ends at the plane, in lengths of `inward`: of a low step, less makes a strip.
    void Cut(const btVector3& inward, const btVector3& onPlane, float lip, btScalar depth);
    /// Cuts off what doesn't lie over the face.
    void CutAround(const ConvexSolid& solid, const ConvexSolid::Face& face, float lip);

    auto begin() const { return m_Points.begin(); }
    auto end() const { return m_Points.end(); }

private:
    std::vector<btVector3> m_Points, m_Cut;
    std::vector<btScalar> m_Heights;
};

} // namespace Nuvak
