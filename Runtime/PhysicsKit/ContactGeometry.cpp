#include "Runtime/PhysicsKit/ContactGeometry.h"

#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

#include <algorithm>

namespace Nuvak {

bool Round::Is(const btConvexShape& shape) {
    return shape.getShapeType() == SPHERE_SHAPE_PROXYTYPE || shape.getShapeType() == CAPSULE_SHAPE_PROXYTYPE;
}

Round::Round(const btConvexShape& shape, const btTransform& pose) : ends{pose.getOrigin(), pose.getOrigin()} {
    if (shape.getShapeType() == SPHERE_SHAPE_PROXYTYPE) {
        radius = static_cast<const btSphereShape&>(shape).getRadius();
        return;
    }
    const auto& capsule = static_cast<const btCapsuleShape&>(shape);
    const btVector3 toEnd = pose.getBasis().getColumn(capsule.getUpAxis()) * capsule.getHalfHeight();
    ends[0] -= toEnd;
    ends[1] += toEnd;
    radius = capsule.getRadius();
}

bool AreAlong(const btVector3& first, const btVector3& second) {
    constexpr float kSine2 = 0.01f; // squared
    return second.length2() > 0 && first.cross(second).length2() < kSine2 * first.length2() * second.length2();
}

btVector3 ClosestOnLine(const btVector3& start, const btVector3& end, const btVector3& point) {
    const btVector3 along = end - start;
    const float length2 = along.length2();
    return length2 > 0 ? start + along * std::clamp<btScalar>((point - start).dot(along) / length2, 0, 1) : start;
}

float ClosestApproach(const btVector3& a0, const btVector3& a1, const btVector3& b0, const btVector3& b1) {
    const btVector3 a = a1 - a0, b = b1 - b0, between = a0 - b0;
    const float aa = a.length2(), bb = b.length2(), ab = a.dot(b), ca = a.dot(between), cb = b.dot(between);
    if (aa <= 0) return 0;
    if (bb <= 0) return std::clamp(-ca / aa, 0.0f, 1.0f);
    const float area = aa * bb - ab * ab;
    const float s = area > 0 ? std::clamp((ab * cb - ca * bb) / area, 0.0f, 1.0f) : 0;
    const float t = std::clamp((ab * s + cb) / bb, 0.0f, 1.0f);
    return std::clamp((t * ab - ca) / aa, 0.0f, 1.0f);
}

void ContactPolygon::Take(const ConvexSolid& solid, const ConvexSolid::Face& face) {
    m_Points.clear();
    for (const int corner : face.around) m_Points.push_back(solid.corners[corner]);
}

void ContactPolygon::Cut(const btVector3& inward, const btVector3& onPlane, float lip, btScalar depth) {
    m_Heights.resize(m_Points.size());
    btScalar reach = 0, lowest = 0;
    for (size_t i = 0; i < m_Points.size(); ++i) {
        m_Heights[i] = inward.dot(m_Points[i] - onPlane);
        reach = std::max(reach, m_Heights[i]);
        lowest = std::min(lowest, m_Heights[i]);
    }
    if (10 * reach < depth && reach * reach < lip * lip * inward.length2()) return m_Points.clear();
    if (lowest == 0) return; // all of it stays

    m_Cut.clear();
    for (size_t i = 0; i < m_Points.size(); ++i) {
        const size_t next = i + 1 < m_Points.size() ? i + 1 : 0;
        const btScalar height = m_Heights[i], nextHeight = m_Heights[next];
        if (height >= 0) m_Cut.push_back(m_Points[i]);
        if ((height < 0) != (nextHeight < 0))
            m_Cut.push_back(m_Points[i] + (m_Points[next] - m_Points[i]) * (height / (height - nextHeight)));
    }
    m_Points.swap(m_Cut);
}

void ContactPolygon::CutAround(const ConvexSolid& solid, const ConvexSolid::Face& face, float lip) {
    btVector3 middle(0, 0, 0);
    for (const int corner : face.around) middle += solid.corners[corner];
    middle /= static_cast<float>(face.around.size());
    for (size_t i = 0; i < face.around.size() && !m_Points.empty(); ++i) {
        const btVector3 &corner = solid.corners[face.around[i]],
                        &next = solid.corners[face.around[i + 1 < face.around.size() ? i + 1 : 0]];
        btVector3 inward = face.normal.cross(next - corner);
        btScalar depth = inward.dot(middle - corner);
        if (depth < 0) {
            inward = -inward;
            depth = -depth;
        }
        Cut(inward, corner, lip, depth);
    }
}

} // namespace Nuvak
