#include "Runtime/PhysicsKit/ContactDispatcher.h"

#include "Runtime/PhysicsKit/BulletTypes.h"

#include <BulletCollision/BroadphaseCollision/btCollisionAlgorithm.h>

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

/// Surfaces that slide faster than this against each other have their dynamic friction. It's a speed, and the materials
/// have no other, so it doesn't follow the size.
constexpr float kSlideSpeed = 0.5f;

ShapeRecord& ShapeOf(const btCollisionObjectWrapper& object) {
    return *static_cast<ShapeRecord*>(object.getCollisionShape()->getUserPointer());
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

        const btCollisionObject &first = *manifold.getBody0(), &second = *manifold.getBody1();
        const bool isSwapped = &first != m_body0Wrap->getCollisionObject();
        const ShapeRecord& firstShape = Nuvak::ShapeOf(isSwapped ? *m_body1Wrap : *m_body0Wrap);
        const ShapeRecord& secondShape = Nuvak::ShapeOf(isSwapped ? *m_body0Wrap : *m_body1Wrap);
        if (!(m_CollidingLayers[firstShape.settings.layer] >> secondShape.settings.layer & 1)) return;

        const SurfaceMaterial &a = *firstShape.material, &b = *secondShape.material;
        // By their places on the bodies, Bullet would carry contacts on to the next step. There they are found anew.
        const btVector3 zero(0, 0, 0);
        btManifoldPoint point(zero, zero, normal, distance);
        point.m_positionWorldOnA = pointOnSecond + normal * distance;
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
        point.m_combinedRestitution = Combine(a.bounceCombine, b.bounceCombine, a.bounciness, b.bounciness);

        manifold.addManifoldPoint(point);
    }

private:
    const std::array<uint32_t, 32>& m_CollidingLayers;
};

ContactDispatcher::ContactDispatcher(btCollisionConfiguration* configuration) : btCollisionDispatcher(configuration) {
    collidingLayers.fill(~0u);
    setNearCallback(FindContacts);
    m_Algorithms.Register(*this);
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
