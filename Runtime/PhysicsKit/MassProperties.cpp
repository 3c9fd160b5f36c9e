#include "Runtime/PhysicsKit/MassProperties.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/SceneRecords.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <algorithm>

namespace Nuvak {

namespace {

/// A body that turns about one axis so much more easily than about the others is taken as a little thicker, or the
/// least push would make a needle spin without end. It's a share of its greatest moment.
constexpr float kLeastMoment = 0.001f;

/// For a density of 1.
struct Solid {
    float volume;
    btVector3 center;
    btMatrix3x3 inertia; ///< about the centre
};

btMatrix3x3 Diagonal(float x, float y, float z) { return {x, 0, 0, 0, y, 0, 0, 0, z}; }

/// What a mass at a distance from the centre adds to an inertia.
btMatrix3x3 OfOffset(const btVector3& offset, float mass) {
    const float x = offset.x(), y = offset.y(), z = offset.z(), square = offset.length2();
    return btMatrix3x3(square - x * x, -x * y, -x * z, -x * y, square - y * y, -y * z, -x * z, -y * z, square - z * z) *
           mass;
}

Solid SolidOf(const BoxGeometry& box) {
    const Vector3f& h = box.halfExtents;
    const float volume = 8 * h.x * h.y * h.z;
    const Vector3f s = Scale(h, h) * (volume / 3);
    return {volume, {0, 0, 0}, Diagonal(s.y + s.z, s.x + s.z, s.x + s.y)};
}

Solid SolidOf(const SphereGeometry& sphere) {
    const float r2 = sphere.radius * sphere.radius;
    const float volume = 4 * kPi / 3 * r2 * sphere.radius;
    const float inertia = 0.4f * volume * r2;
    return {volume, {0, 0, 0}, Diagonal(inertia, inertia, inertia)};
}

Solid SolidOf(const CapsuleGeometry& capsule) {
    const float r2 = capsule.radius * capsule.radius, h = capsule.height;
    const float cylinder = kPi * r2 * h, ball = 4 * kPi / 3 * r2 * capsule.radius;
    const float along = cylinder * r2 / 2 + ball * r2 * 0.4f;
    const float across = cylinder * (r2 / 4 + h * h / 12) + ball * (r2 * 0.4f + h * h / 4 + 3 * h * capsule.radius / 8);
    return {cylinder + ball, {0, 0, 0}, Diagonal(across, along, across)};
}

/// Sums up the tetrahedra between the middle and the hull's triangles.
Solid SolidOf(const btConvexPolyhedron& hull) {
    btVector3 middle(0, 0, 0);
    for (int i = 0; i < hull.m_vertices.size(); ++i) middle += hull.m_vertices[i];
    middle /= static_cast<float>(hull.m_vertices.size());

    float volume = 0;
    btVector3 moment(0, 0, 0);
    btMatrix3x3 products = Diagonal(0, 0, 0);
    for (int f = 0; f < hull.m_faces.size(); ++f) {
        const auto& corners = hull.m_faces[f].m_indices;
        for (int i = 1; i + 1 < corners.size(); ++i) {
            const btVector3 p[3] = {hull.m_vertices[corners[0]] - middle, hull.m_vertices[corners[i]] - middle,
                                    hull.m_vertices[corners[i + 1]] - middle};
            const float part = std::abs(p[0].cross(p[1]).dot(p[2])) / 6;
            const btVector3 sum = p[0] + p[1] + p[2];
            volume += part;
            moment += sum * (part / 4);
            for (int row = 0; row < 3; ++row)
                for (int column = 0; column < 3; ++column)
                    products[row][column] += part / 20 *
                                             (sum[row] * sum[column] + p[0][row] * p[0][column] +
                                              p[1][row] * p[1][column] + p[2][row] * p[2][column]);
        }
    }
    const btVector3 offset = moment / std::max(volume, std::numeric_limits<float>::min());
    const float trace = products[0][0] + products[1][1] + products[2][2];
    return {volume, middle + offset, Diagonal(trace, trace, trace) - products - OfOffset(offset, volume)};
}

Solid SolidOf(const ShapeRecord& shape) {
    const auto visit = [&](const auto& geometry) -> Solid {
        if constexpr (std::is_same_v<std::decay_t<decltype(geometry)>, MeshGeometry>) {
            // The triangles of a body that only its owner moves. It needs no mass.
            if (!shape.shape->isConvex()) return {1, {0, 0, 0}, Diagonal(1, 1, 1)};
            return SolidOf(*static_cast<const btPolyhedralConvexShape&>(*shape.shape).getConvexPolyhedron());
        } else if constexpr (std::is_same_v<std::decay_t<decltype(geometry)>, WheelGeometry>) {
            return {0, {0, 0, 0}, Diagonal(0, 0, 0)};
        } else {
            return SolidOf(geometry);
        }
    };
    Solid solid = std::visit(visit, shape.settings.geometry);
    const btTransform pose = ToBullet(shape.settings.localPose);
    solid.center = pose * solid.center;
    solid.inertia = pose.getBasis() * solid.inertia * pose.getBasis().transpose();
    return solid;
}

} // namespace

MassDistribution DistributeMass(float mass, std::span<ShapeRecord* const> shapes) {
    if (shapes.empty()) return {{}, Vector3f::kOne * mass};

    std::vector<Solid> solids;
    float volume = 0;
    btVector3 center(0, 0, 0);
    for (const ShapeRecord* shape : shapes) {
        solids.push_back(SolidOf(*shape));
        volume += solids.back().volume;
        center += solids.back().center * solids.back().volume;
    }
    volume = std::max(volume, std::numeric_limits<float>::min());
    center /= volume;

    btMatrix3x3 inertia = Diagonal(0, 0, 0);
    for (const Solid& solid : solids) inertia += solid.inertia + OfOffset(solid.center - center, solid.volume);
    inertia = inertia * (mass / volume);

    // A single ball, box or capsule has its own axes. So its body needs no frame of its own.
    btMatrix3x3 axes = btMatrix3x3::getIdentity();
    const bool isPrimitive = !std::holds_alternative<MeshGeometry>(shapes[0]->settings.geometry);
    MassDistribution result;
    if (shapes.size() == 1 && isPrimitive) {
        axes = ToBullet(shapes[0]->settings.localPose).getBasis();
        inertia = axes.transpose() * inertia * axes;
        result.frame = shapes[0]->settings.localPose;
    } else {
        const float trace = inertia[0][0] + inertia[1][1] + inertia[2][2];
        const float skew = std::abs(inertia[0][1]) + std::abs(inertia[0][2]) + std::abs(inertia[1][2]);
        if (skew > 1e-4f * trace) inertia.diagonalize(axes, 1e-6f, 30);
        btQuaternion rotation;
        axes.getRotation(rotation);
        result.frame = {FromBullet(center), FromBullet(rotation)};
    }
    btVector3 moments(inertia[0][0], inertia[1][1], inertia[2][2]);
    moments.setMax(btVector3(1, 1, 1) * (kLeastMoment * moments[moments.maxAxis()]));
    result.inertia = FromBullet(moments);
    return result;
}

void UncoupleFrozenTurns(btRigidBody& body) {
    const btVector3& freeTurns = body.getAngularFactor();
    if (freeTurns == btVector3(1, 1, 1)) return;
    body.updateInertiaTensor();
    auto& inverse = const_cast<btMatrix3x3&>(body.getInvInertiaTensorWorld()); // Bullet has no other way in
    for (int frozen = 0; frozen < 3; ++frozen) {
        if (freeTurns[frozen] != 0 || !(inverse[frozen][frozen] > 0)) continue;
        const btVector3 coupling = inverse[frozen];
        for (int other = 0; other < 3; ++other) {
            if (other == frozen) continue; // so that the matrix can still be inverted
            inverse[other] -= coupling * (coupling[other] / coupling[frozen]);
            inverse[other][frozen] = inverse[frozen][other] = 0;
        }
    }
}

} // namespace Nuvak
