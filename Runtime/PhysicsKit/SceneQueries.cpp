#include "Runtime/PhysicsKit/SceneQueries.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/CollisionMeshData.h"

#include <BulletCollision/CollisionShapes/btSphereShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpaPenetrationDepthSolver.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkPairDetector.h>
#include <BulletCollision/NarrowPhaseCollision/btPointCollector.h>
#include <BulletCollision/NarrowPhaseCollision/btVoronoiSimplexSolver.h>

#include <algorithm>

namespace {

/// Calls the function for each shape that the object stands for, with its pose.
template <class Function> void ForEachShape(const btCollisionObject& object, Function function) {
    if (object.getInternalType() != btCollisionObject::CO_RIGID_BODY) {
        function(*static_cast<const ShapeRecord*>(object.getCollisionShape()->getUserPointer()),
                 object.getWorldTransform());
        return;
    }
    const auto& actor = *static_cast<const ActorRecord*>(object.getUserPointer());
    const btTransform actorPose = object.getWorldTransform() * ToBullet(Inverse(actor.massFrame));
    for (const ShapeRecord* shape : actor.shapes)
        if (!shape->trigger) function(*shape, actorPose * ToBullet(shape->settings.localPose));
}

struct NearestHit : btCollisionWorld::RayResultCallback, btCollisionWorld::ConvexResultCallback {
    float fraction = 1;
    btVector3 normal, point;
    int triangle = -1;

    btScalar addSingleResult(btCollisionWorld::LocalRayResult& result, bool) override {
        return Take(result.m_hitFraction, result.m_hitNormalLocal, result.m_localShapeInfo);
    }
    btScalar addSingleResult(btCollisionWorld::LocalConvexResult& result, bool) override {
        point = result.m_hitPointLocal;
        return Take(result.m_hitFraction, result.m_hitNormalLocal, result.m_localShapeInfo);
    }

private:
    btScalar Take(float newFraction, const btVector3& newNormal, const btCollisionWorld::LocalShapeInfo* part) {
        fraction = btCollisionWorld::RayResultCallback::m_closestHitFraction =
            btCollisionWorld::ConvexResultCallback::m_closestHitFraction = newFraction;
        normal = newNormal;
        triangle = part ? part->m_triangleIndex : -1;
        return newFraction;
    }
};

class Sweeper : public btBroadphaseRayCallback {
public:
    Sweeper(const btVector3& from, const btVector3& direction, float distance, float radius, uint32_t layers,
            const ActorRecord* mover, const ContactDispatcher& dispatcher)
        : m_From(from), m_Direction(direction), m_Ball(radius), m_Layers(layers), m_Mover(mover),
          m_Dispatcher(dispatcher), m_Distance(distance) {
        for (int i = 0; i < 3; ++i) {
            m_rayDirectionInverse[i] = direction[i] == 0 ? BT_LARGE_FLOAT : 1 / direction[i];
            m_signs[i] = m_rayDirectionInverse[i] < 0;
        }
        m_lambda_max = distance;
    }

    bool process(const btBroadphaseProxy* proxy) override {
        const auto& object = *static_cast<const btCollisionObject*>(proxy->m_clientObject);
        ForEachShape(object, [&](const ShapeRecord& shape, const btTransform& pose) {
            if (Sees(shape)) Test(shape, pose, object);
        });
        return true;
    }

    bool GetHit(ShapeHit& hit) const {
        if (m_HasHit) hit = m_Hit;
        return m_HasHit;
    }

private:
    bool Sees(const ShapeRecord& shape) const {
        if (!(m_Layers >> shape.settings.layer & 1)) return false;
        if (!m_Mover) return shape.settings.hitByRays;
        return !shape.trigger && shape.actor != m_Mover && m_Mover->body->checkCollideWith(shape.actor->body.get()) &&
               std::ranges::any_of(m_Mover->shapes, [&](const ShapeRecord* own) {
                   return !own->trigger &&
                          m_Dispatcher.collidingLayers[own->settings.layer] >> shape.settings.layer & 1;
               });
    }

    void Test(const ShapeRecord& shape, const btTransform& pose, const btCollisionObject& object) {
        // Only the part of the way that runs through the shape's bounds is tested, since long ways are inexact.
        btVector3 min, max;
        shape.shape->getAabb(pose, min, max);
        const float margin = m_Ball.getRadius() + 0.01f * (1 + (max - min).length());
        float start = 0, end = m_Distance;
        for (int i = 0; i < 3; ++i) {
            if (m_Direction[i] == 0) {
                if (m_From[i] < min[i] - margin || m_From[i] > max[i] + margin) return;
                continue;
            }
            const float a = (min[i] - margin - m_From[i]) / m_Direction[i];
            const float b = (max[i] + margin - m_From[i]) / m_Direction[i];
            start = std::max(start, std::min(a, b));
            end = std::min(end, std::max(a, b));
        }
        if (start >= end) return;

        const btTransform from(btMatrix3x3::getIdentity(), m_From + m_Direction * start);
        const btTransform to(btMatrix3x3::getIdentity(), m_From + m_Direction * end);
        const btCollisionObjectWrapper wrapper(nullptr, shape.shape.get(), &object, pose, -1, -1);
        NearestHit nearest;
        if (m_Ball.getRadius() > 0)
            btCollisionWorld::objectQuerySingleInternal(&m_Ball, from, to, &wrapper, nearest, 0);
        else
            btCollisionWorld::rayTestSingleInternal(from, to, &wrapper, nearest);
        if (nearest.fraction >= 1) return;

        m_HasHit = true;
        m_Distance = start + (end - start) * nearest.fraction;
        const btVector3 point = m_Ball.getRadius() > 0 ? nearest.point : m_From + m_Direction * m_Distance;
        m_Hit = {shape.id, FromBullet(point), FromBullet(nearest.normal), m_Distance, 0, 0, 0};
        if (nearest.triangle >= 0 && !shape.shape->isConvex()) {
            const CollisionMeshData& mesh = static_cast<const TriangleMeshShape&>(*shape.shape).mesh->GetData();
            const MeshTriangle& triangle = mesh.triangles[static_cast<size_t>(nearest.triangle)];
            const btVector3 local = pose.invXform(point) - triangle.corners[0];
            const btVector3 ab = triangle.corners[1] - triangle.corners[0];
            const btVector3 ac = triangle.corners[2] - triangle.corners[0];
            const btVector3 area = ab.cross(ac);
            m_Hit.triangle = triangle.sourceIndex;
            m_Hit.u = local.cross(ac).dot(area) / area.length2();
            m_Hit.v = ab.cross(local).dot(area) / area.length2();
            if (mesh.isMirrored) std::swap(m_Hit.u, m_Hit.v);
        }
    }

    const btVector3 m_From, m_Direction;
    const btSphereShape m_Ball;
    const uint32_t m_Layers;
    const ActorRecord* const m_Mover;
    const ContactDispatcher& m_Dispatcher;
    float m_Distance; ///< that is left to search
    bool m_HasHit = false;
    ShapeHit m_Hit;
};

bool ReachesInto(const btSphereShape& ball, const btVector3& center, const ShapeRecord& shape,
                 const btTransform& pose) {
    const btTransform ballPose(btMatrix3x3::getIdentity(), center);
    if (!shape.shape->isConvex()) {
        MeshContactFinder finder;
        const auto contacts = finder.Find(static_cast<const TriangleMeshShape&>(*shape.shape).mesh->GetData(), ball,
                                          pose.inverse() * ballPose, btVector3(0, 0, 0), {}, 0);
        return !contacts.empty();
    }
    btVoronoiSimplexSolver simplex;
    btGjkEpaPenetrationDepthSolver depth;
    btGjkPairDetector detector(&ball, static_cast<const btConvexShape*>(shape.shape.get()), &simplex, &depth);
    btGjkPairDetector::ClosestPointInput input;
    input.m_transformA = ballPose;
    input.m_transformB = pose;
    btPointCollector nearest;
    detector.getClosestPoints(input, nearest, nullptr);
    return nearest.m_hasResult && nearest.m_distance < 0;
}

} // namespace

bool Sweep(PhysicsWorld& world, const btVector3& from, const btVector3& direction, float distance, float radius,
           uint32_t layers, ShapeHit& hit, const ActorRecord* mover) {
    btVector3 min, max;
    world.getBroadphase()->getBroadphaseAabb(min, max);
    const float farthest = ((min + max) / 2 - from).length() + (max - min).length() / 2 + radius;
    distance = std::min(distance, farthest);
    if (!(distance > 0)) return false;

    Sweeper sweeper(from, direction, distance, radius, layers, mover, world.GetContactDispatcher());
    const btVector3 size(radius, radius, radius);
    world.getBroadphase()->rayTest(from, from + direction * distance, sweeper, -size, size);
    return sweeper.GetHit(hit);
}

void Overlap(PhysicsWorld& world, const btVector3& center, float radius, uint32_t layers,
             std::vector<ShapeId>& shapes) {
    struct Collector : btBroadphaseAabbCallback {
        btSphereShape ball;
        btVector3 center;
        uint32_t layers;
        std::vector<ShapeId>& shapes;

        Collector(float radius, const btVector3& center, uint32_t layers, std::vector<ShapeId>& shapes)
            : ball(radius), center(center), layers(layers), shapes(shapes) {}
        bool process(const btBroadphaseProxy* proxy) override {
            ForEachShape(*static_cast<const btCollisionObject*>(proxy->m_clientObject),
                         [&](const ShapeRecord& shape, const btTransform& pose) {
                             if (layers >> shape.settings.layer & 1 && ReachesInto(ball, center, shape, pose))
                                 shapes.push_back(shape.id);
                         });
            return true;
        }
    } collector(radius, center, layers, shapes);
    const btVector3 size(radius, radius, radius);
    world.getBroadphase()->aabbTest(center - size, center + size, collector);
}
