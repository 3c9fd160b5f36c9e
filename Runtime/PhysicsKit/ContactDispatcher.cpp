#include "Runtime/PhysicsKit/ContactDispatcher.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/CollisionMeshData.h"
#include "Runtime/PhysicsKit/SurfaceShapes.h"

#include <BulletCollision/CollisionShapes/btConvexShape.h>

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

/// Contacts with a surface are known from this distance on, so that the solver can let a shape arrive instead of
/// sinking in.
constexpr float kSurfaceRange = 0.2f;

/// Surfaces that slide faster than this against each other have their dynamic friction.
constexpr float kSlideSpeed = 0.5f;

ShapeRecord& ShapeOf(const btCollisionObjectWrapper& object) {
    return *static_cast<ShapeRecord*>(object.getCollisionShape()->getUserPointer());
}

/// Null for a solid so small that its faces have no area.
const CollisionMeshData* SurfaceOf(const btCollisionObjectWrapper& object) {
    const btCollisionShape& shape = *object.getCollisionShape();
    if (!shape.isConvex()) return &GetSurface(shape);
    ShapeRecord& record = ShapeOf(object);
    if (!record.surface) record.surface = ConvexSolid::CookSurface(static_cast<const btConvexShape&>(shape));
    return record.surface.get();
}

btVector3 VelocityAt(const btCollisionObject& object, const btVector3& point) {
    const btRigidBody* body = btRigidBody::upcast(&object);
    return body ? body->getVelocityInLocalPoint(point - body->getCenterOfMassPosition()) : btVector3(0, 0, 0);
}

float Combine(CombineMode modeA, CombineMode modeB, float a, float b) {
    switch (std::max(modeA, modeB)) {
    case CombineMode::Minimum: return std::min(a, b);
    case CombineMode::Multiply: return a * b;
    case CombineMode::Maximum: return std::max(a, b);
    default: return (a + b) / 2;
    }
}

bool IsSimple(const SurfaceMaterial& material) {
    return material.staticFriction == material.dynamicFriction && material.frictionDirection2 == Vector3f::kZero;
}

/// The friction of a surface that something slides over.
float FrictionFor(const SurfaceMaterial& material, const btMatrix3x3& rotation, const btVector3& slide) {
    const float speed = slide.length();
    const bool isSliding = speed > kSlideSpeed;
    const float first = isSliding ? material.dynamicFriction : material.staticFriction;
    if (material.frictionDirection2 == Vector3f::kZero || speed < kMathEpsilon) return first;

    const float second = isSliding ? material.dynamicFriction2 : material.staticFriction2;
    const float along = slide.dot(rotation * ToBullet(NormalizeSafe(material.frictionDirection2))) / speed;
    return std::sqrt(first * first * (1 - along * along) + second * second * along * along);
}

} // namespace

void SetLayers(btCollisionObject& object, uint32_t layers, uint32_t collidingLayers) {
    object.setUserIndex(static_cast<int>(layers));
    object.setUserIndex2(static_cast<int>(collidingLayers));
}

class ContactDispatcher::Result : public btManifoldResult {
public:
    Result(const btCollisionObjectWrapper& object0, const btCollisionObjectWrapper& object1,
           const std::array<uint32_t, 32>& collidingLayers)
        : btManifoldResult(&object0, &object1), m_CollidingLayers(collidingLayers) {}

    void addContactPoint(const btVector3& normal, const btVector3& pointOnSecond, btScalar distance) override {
        btPersistentManifold& manifold = *m_manifoldPtr;
        if (distance > manifold.getContactBreakingThreshold()) return;

        const btCollisionObject &first = *manifold.getBody0(), &second = *manifold.getBody1();
        const bool isSwapped = &first != m_body0Wrap->getCollisionObject();
        const ShapeRecord& firstShape = Nuvak::ShapeOf(isSwapped ? *m_body1Wrap : *m_body0Wrap);
        const ShapeRecord& secondShape = Nuvak::ShapeOf(isSwapped ? *m_body0Wrap : *m_body1Wrap);
        if (!(m_CollidingLayers[firstShape.settings.layer] >> secondShape.settings.layer & 1)) return;

        const SurfaceMaterial &a = *firstShape.material, &b = *secondShape.material;
        const float bounciness = Combine(a.bounceCombine, b.bounceCombine, a.bounciness, b.bounciness);
        // What is slowed down before it arrives has no speed left to bounce with.
        if (bounciness > 0 && distance > 0) return;

        const btVector3 pointOnFirst = pointOnSecond + normal * distance;
        btManifoldPoint point(first.getWorldTransform().invXform(pointOnFirst),
                              second.getWorldTransform().invXform(pointOnSecond), normal, distance);
        point.m_positionWorldOnA = pointOnFirst;
        point.m_positionWorldOnB = pointOnSecond;
        point.m_index0 = static_cast<int>(firstShape.id.index);
        point.m_partId0 = static_cast<int>(firstShape.id.generation);
        point.m_index1 = static_cast<int>(secondShape.id.index);
        point.m_partId1 = static_cast<int>(secondShape.id.generation);

        float frictionA = a.dynamicFriction, frictionB = b.dynamicFriction;
        if (!IsSimple(a) || !IsSimple(b)) {
            const btVector3 velocity = VelocityAt(first, pointOnSecond) - VelocityAt(second, pointOnSecond);
            const btVector3 slide = velocity - normal * normal.dot(velocity);
            frictionA = FrictionFor(a, first.getWorldTransform().getBasis(), slide);
            frictionB = FrictionFor(b, second.getWorldTransform().getBasis(), slide);
        }
        point.m_combinedFriction = Combine(a.frictionCombine, b.frictionCombine, frictionA, frictionB);
        point.m_combinedRestitution = bounciness;

        const int known = manifold.getCacheEntry(point);
        if (known >= 0)
            manifold.replaceContactPoint(point, known);
        else
            manifold.addManifoldPoint(point);
    }

private:
    const std::array<uint32_t, 32>& m_CollidingLayers;
};

/// A convex shape against the triangles of a mesh, or a round one against the surface of a box or a hull.
class ContactDispatcher::SurfaceAlgorithm : public btActivatingCollisionAlgorithm {
public:
    SurfaceAlgorithm(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* convex,
                     const btCollisionObjectWrapper* surface, bool isSurfaceFirst)
        : btActivatingCollisionAlgorithm(info, convex, surface), m_IsSurfaceFirst(isSurfaceFirst),
          m_Manifold(m_dispatcher->getNewManifold(convex->getCollisionObject(), surface->getCollisionObject())) {
        m_Manifold->setContactBreakingThreshold(kSurfaceRange);
    }
    ~SurfaceAlgorithm() override { m_dispatcher->releaseManifold(m_Manifold); }

    void processCollision(const btCollisionObjectWrapper* object0, const btCollisionObjectWrapper* object1,
                          const btDispatcherInfo& info, btManifoldResult* result) override {
        const btCollisionObjectWrapper& convex = *(m_IsSurfaceFirst ? object1 : object0);
        const btCollisionObjectWrapper& surface = *(m_IsSurfaceFirst ? object0 : object1);
        const CollisionMeshData* triangles = SurfaceOf(surface);
        if (!triangles) return;
        const btTransform& pose = surface.getWorldTransform();
        const btVector3 middle = convex.getWorldTransform().getOrigin();
        const btVector3 velocity =
            VelocityAt(*convex.getCollisionObject(), middle) - VelocityAt(*surface.getCollisionObject(), middle);

        // All contacts are found anew. What the last ones had to hold is a good first guess for those that took over.
        struct OldContact {
            btVector3 normal, place;
            btScalar impulse;
        };
        std::array<OldContact, MANIFOLD_CACHE_SIZE> old;
        std::array<btVector3, MANIFOLD_CACHE_SIZE> oldNormals;
        const size_t oldCount = std::min<size_t>(m_Manifold->getNumContacts(), old.size());
        for (size_t i = 0; i < oldCount; ++i) {
            const btManifoldPoint& point = m_Manifold->getContactPoint(static_cast<int>(i));
            old[i] = {point.m_normalWorldOnB, point.m_positionWorldOnA - m_OldCenter, point.m_appliedImpulse};
            oldNormals[i] = point.m_normalWorldOnB * pose.getBasis();
        }
        m_Manifold->clearManifold();

        auto& finder = static_cast<ContactDispatcher*>(m_dispatcher)->m_Finder;
        const auto contacts =
            finder.Find(*triangles, static_cast<const btConvexShape&>(*convex.getCollisionShape()),
                        pose.inverse() * convex.getWorldTransform(), velocity * pose.getBasis() * info.m_timeStep,
                        {oldNormals.data(), oldCount}, kSurfaceRange);

        result->setPersistentManifold(m_Manifold);
        for (const MeshContact& contact : contacts)
            result->addContactPoint(pose.getBasis() * contact.normal, pose * contact.point, contact.distance);

        const btVector3 center = convex.getCollisionObject()->getWorldTransform().getOrigin();
        for (int i = 0; i < m_Manifold->getNumContacts(); ++i) {
            btManifoldPoint& point = m_Manifold->getContactPoint(i);
            float nearest = std::numeric_limits<float>::max();
            for (size_t k = 0; k < oldCount; ++k) {
                if (old[k].normal.dot(point.m_normalWorldOnB) < 0.9f) continue;
                const float distance = (old[k].place - point.m_positionWorldOnA + center).length2();
                if (distance >= nearest) continue;
                nearest = distance;
                point.m_appliedImpulse = old[k].impulse;
            }
        }
        m_OldCenter = center;
    }

    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                   btManifoldResult*) override {
        return 1;
    }
    void getAllContactManifolds(btManifoldArray& manifolds) override { manifolds.push_back(m_Manifold); }

private:
    const bool m_IsSurfaceFirst;
    btPersistentManifold* const m_Manifold;
    btVector3 m_OldCenter{0, 0, 0}; ///< of the convex shape's body in the last step
};

btCollisionAlgorithm*
ContactDispatcher::SurfaceAlgorithmMaker::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                                   const btCollisionObjectWrapper* object0,
                                                                   const btCollisionObjectWrapper* object1) {
    void* memory = info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(SurfaceAlgorithm));
    return m_swapped ? new (memory) SurfaceAlgorithm(info, object1, object0, true)
                     : new (memory) SurfaceAlgorithm(info, object0, object1, false);
}

ContactDispatcher::ContactDispatcher(btCollisionConfiguration* configuration) : btCollisionDispatcher(configuration) {
    collidingLayers.fill(~0u);
    setNearCallback(FindContacts);
    m_SurfaceFirst.m_swapped = true;
    const auto use = [this](int convex, int surface) {
        registerCollisionCreateFunc(convex, surface, &m_SurfaceSecond);
        registerCollisionCreateFunc(surface, convex, &m_SurfaceFirst);
    };
    for (const int round : {SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE})
        for (const int solid : {BOX_SHAPE_PROXYTYPE, CONVEX_HULL_SHAPE_PROXYTYPE}) use(round, solid);
    for (const int convex :
         {SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE, BOX_SHAPE_PROXYTYPE, CONVEX_HULL_SHAPE_PROXYTYPE})
        for (const int surface : {TRIANGLE_MESH_SHAPE_PROXYTYPE, CUSTOM_CONCAVE_SHAPE_TYPE}) use(convex, surface);
}

ShapeId ContactDispatcher::ShapeOf(const btManifoldPoint& point, int side) {
    return side == 0 ? ShapeId{static_cast<uint32_t>(point.m_index0), static_cast<uint32_t>(point.m_partId0)}
                     : ShapeId{static_cast<uint32_t>(point.m_index1), static_cast<uint32_t>(point.m_partId1)};
}

void ContactDispatcher::FindContacts(btBroadphasePair& pair, btCollisionDispatcher& dispatcher,
                                     const btDispatcherInfo& info) {
    auto* object0 = static_cast<btCollisionObject*>(pair.m_pProxy0->m_clientObject);
    auto* object1 = static_cast<btCollisionObject*>(pair.m_pProxy1->m_clientObject);

    // Two that rest keep the contacts that they have.
    if (pair.m_algorithm && !object0->isActive() && !object1->isActive()) return;

    // A trigger shares its actor with the solid shapes, and doesn't feel them.
    const bool canTouch = (object0->getUserIndex() & object1->getUserIndex2()) != 0 &&
                          object0->getUserPointer() != object1->getUserPointer() &&
                          object0->checkCollideWith(object1) && object1->checkCollideWith(object0);
    if (!canTouch) {
        if (pair.m_algorithm) {
            pair.m_algorithm->~btCollisionAlgorithm();
            dispatcher.freeCollisionAlgorithm(pair.m_algorithm);
            pair.m_algorithm = nullptr;
        }
        return;
    }

    const btCollisionObjectWrapper wrapper0(nullptr, object0->getCollisionShape(), object0,
                                            object0->getWorldTransform(), -1, -1);
    const btCollisionObjectWrapper wrapper1(nullptr, object1->getCollisionShape(), object1,
                                            object1->getWorldTransform(), -1, -1);
    if (!pair.m_algorithm)
        pair.m_algorithm = dispatcher.findAlgorithm(&wrapper0, &wrapper1, nullptr, BT_CONTACT_POINT_ALGORITHMS);
    if (!pair.m_algorithm) return;
    Result result(wrapper0, wrapper1, static_cast<ContactDispatcher&>(dispatcher).collidingLayers);
    pair.m_algorithm->processCollision(&wrapper0, &wrapper1, info, &result);
}

} // namespace Nuvak
