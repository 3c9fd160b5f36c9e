// The part of PhysicsScene that makes and changes shapes, and the wheels among them.

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/CollisionMeshData.h"
#include "Runtime/PhysicsKit/ConvexSolid.h"
#include "Runtime/PhysicsKit/PhysicsChecks.h"
#include "Runtime/PhysicsKit/SceneWorld.h"
#include "Runtime/PhysicsKit/SurfaceShapes.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

namespace Nuvak {

namespace {

/// Null when the triangles have no hull, but need one.
std::unique_ptr<btCollisionShape> MakeShape(const ShapeGeometry& geometry, bool mustBeConvex) {
    struct {
        bool mustBeConvex;
        std::unique_ptr<btCollisionShape> operator()(const BoxGeometry& box) const {
            return std::make_unique<btBoxShape>(ToBullet(box.halfExtents));
        }
        std::unique_ptr<btCollisionShape> operator()(const SphereGeometry& sphere) const {
            return std::make_unique<btSphereShape>(sphere.radius);
        }
        std::unique_ptr<btCollisionShape> operator()(const CapsuleGeometry& capsule) const {
            return std::make_unique<btCapsuleShape>(capsule.radius, capsule.height);
        }
        std::unique_ptr<btCollisionShape> operator()(const MeshGeometry& geometry) const {
            if (!geometry.mesh->IsConvex() && !mustBeConvex) return MakeSurfaceShape(geometry.mesh);
            const std::vector<btVector3>& hull = geometry.mesh->GetData().GetHull();
            if (hull.empty()) return nullptr;
            auto shape = std::make_unique<btConvexHullShape>(&hull[0].x(), static_cast<int>(hull.size()));
            shape->setMargin(0);
            FindFaces(*shape);
            return shape;
        }
        /// For its bounds only.
        std::unique_ptr<btCollisionShape> operator()(const WheelGeometry& wheel) const {
            return std::make_unique<btSphereShape>(wheel.radius);
        }
    } make{mustBeConvex};
    return std::visit(make, geometry);
}

bool IsValid(const WheelFrictionCurve& curve) {
    return IsPositive(curve.extremumSlip) && IsPositive(curve.asymptoteSlip - curve.extremumSlip) &&
           IsPositive(curve.extremumValue) && IsPositive(curve.asymptoteValue) && IsAmount(curve.stiffnessFactor);
}

} // namespace

bool HasSize(const ShapeGeometry& geometry) {
    struct {
        bool operator()(const BoxGeometry& box) const {
            const Vector3f& h = box.halfExtents;
            return IsFinite(h) && h.x > 0 && h.y > 0 && h.z > 0;
        }
        bool operator()(const SphereGeometry& sphere) const { return IsFinite(sphere.radius) && sphere.radius > 0; }
        bool operator()(const CapsuleGeometry& capsule) const {
            return IsFinite(capsule.radius) && capsule.radius > 0 && IsFinite(capsule.height) && capsule.height > 0;
        }
        bool operator()(const MeshGeometry& mesh) const { return mesh.mesh != nullptr; }
        bool operator()(const WheelGeometry& wheel) const {
            return IsPositive(wheel.radius) && IsPositive(wheel.travel) && IsPositive(wheel.mass) &&
                   IsAmount(wheel.spring) && IsAmount(wheel.damper) && IsFinite(wheel.restCompression) &&
                   IsValid(wheel.forward) && IsValid(wheel.sideways);
        }
    } hasSize;
    return std::visit(hasSize, geometry);
}

bool PhysicsScene::World::Build(ShapeRecord& shape) {
    const bool mustBeConvex = !shape.actor->isStatic && !shape.actor->settings.isKinematic;
    std::unique_ptr<btCollisionShape> built = MakeShape(shape.settings.geometry, mustBeConvex);
    if (!built) {
        ReportMessage("A collision mesh on a line can't be a shape of a body.");
        return false;
    }
    built->setUserPointer(&shape);
    // The old one is in use until the actor is assembled.
    std::swap(shape.shape, built);
    shape.surface.reset();
    if (shape.trigger) {
        simulation->ForgetContacts(*shape.trigger);
        shape.trigger->setCollisionShape(shape.shape.get());
        simulation->UpdateBounds(*shape.trigger);
    } else if (std::ranges::count(shape.actor->shapes, &shape)) {
        Assemble(*shape.actor);
    }
    return true;
}

void PhysicsScene::World::MakeTrigger(ShapeRecord& shape) {
    const ActorRecord& actor = *shape.actor;
    shape.trigger = std::make_unique<btCollisionObject>();
    shape.trigger->setCollisionShape(shape.shape.get());
    shape.trigger->setCollisionFlags(btCollisionObject::CF_NO_CONTACT_RESPONSE);
    shape.trigger->setUserPointer(shape.actor);
    shape.trigger->setWorldTransform(ToBullet(PoseOf(actor) * shape.settings.localPose));
    if (actor.isStatic) shape.trigger->forceActivationState(ISLAND_SLEEPING);
    if (actor.isActive) simulation->AddTrigger(shape);
}

void PhysicsScene::World::DropTrigger(ShapeRecord& shape) {
    if (shape.actor->isActive) simulation->RemoveTrigger(shape);
    shape.trigger.reset();
}

void PhysicsScene::World::Remove(ShapeRecord& shape) {
    ActorRecord& actor = *shape.actor;
    std::erase(actor.shapes, &shape);
    if (shape.trigger)
        DropTrigger(shape);
    else
        Assemble(actor);
    shapes.Remove(shape.id);
}

ShapeId PhysicsScene::CreateShape(ActorId actorID, const ShapeSettings& settings) {
    ActorRecord* actor = m_World->actors.Find(actorID);
    if (!actor || !Check(settings.localPose) || !CheckLayer(settings.layer)) return {};
    if (!HasSize(settings.geometry)) {
        ReportMessage("A shape needs a size above 0 in each direction.");
        return {};
    }
    const auto [id, shape] = m_World->shapes.Add();
    shape.id = id;
    shape.actor = actor;
    shape.settings = settings;
    shape.settings.localPose.rotation = NormalizeSafe(settings.localPose.rotation);
    m_World->GiveMaterial(shape, settings.material);
    if (!m_World->Build(shape)) {
        m_World->shapes.Remove(id);
        return {};
    }
    actor->shapes.push_back(&shape);
    if (settings.isTrigger) {
        m_World->MakeTrigger(shape);
        m_World->UpdateLayers(*actor);
    } else {
        m_World->Assemble(*actor);
    }
    return id;
}

void PhysicsScene::DestroyShape(ShapeId id) {
    if (ShapeRecord* shape = m_World->shapes.Find(id)) m_World->Remove(*shape);
}

size_t PhysicsScene::GetShapeCount(ActorId id) const {
    const ActorRecord* actor = m_World->actors.Find(id);
    return actor ? actor->shapes.size() : 0;
}

ShapeId PhysicsScene::GetShape(ActorId id, size_t index) const {
    return index < GetShapeCount(id) ? m_World->actors.Find(id)->shapes[index]->id : ShapeId{};
}

ActorId PhysicsScene::GetActor(ShapeId id) const {
    const ShapeRecord* shape = m_World->shapes.Find(id);
    return shape ? shape->actor->id : ActorId{};
}

void* PhysicsScene::GetUserData(ShapeId id) const {
    const ShapeRecord* shape = m_World->shapes.Find(id);
    return shape ? shape->settings.userData : nullptr;
}

const ShapeSettings& PhysicsScene::GetShape(ShapeId id) const {
    static const ShapeSettings kNone;
    const ShapeRecord* shape = m_World->shapes.Find(id);
    return shape ? shape->settings : kNone;
}

bool PhysicsScene::SetGeometry(ShapeId id, const ShapeGeometry& geometry) {
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape) return false;
    if (!HasSize(geometry)) {
        ReportMessage("A shape needs a size above 0 in each direction.");
        return false;
    }
    const ShapeGeometry old = std::exchange(shape->settings.geometry, geometry);
    if (m_World->Build(*shape)) return true;
    shape->settings.geometry = old;
    return false;
}

void PhysicsScene::SetLocalPose(ShapeId id, const PhysicsPose& pose) {
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape || !Check(pose)) return;
    const PhysicsPose normalized{pose.position, NormalizeSafe(pose.rotation)};
    if (shape->settings.localPose == normalized) return;
    shape->settings.localPose = normalized;
    if (shape->trigger) {
        shape->trigger->setWorldTransform(ToBullet(World::PoseOf(*shape->actor) * normalized));
        m_World->simulation->UpdateBounds(*shape->trigger);
    } else {
        m_World->Assemble(*shape->actor);
    }
}

void PhysicsScene::SetMaterial(ShapeId id, MaterialId material) {
    if (ShapeRecord* shape = m_World->shapes.Find(id)) m_World->GiveMaterial(*shape, material);
}

void PhysicsScene::SetLayer(ShapeId id, int layer) {
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape || !CheckLayer(layer) || shape->settings.layer == layer) return;
    shape->settings.layer = layer;
    m_World->UpdateLayers(*shape->actor);
    m_World->simulation->ForgetContacts(shape->trigger ? *shape->trigger : *shape->actor->body);
    shape->actor->body->activate();
}

void PhysicsScene::SetTrigger(ShapeId id, bool isTrigger, bool hitByRays) {
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape) return;
    shape->settings.hitByRays = hitByRays;
    if (shape->settings.isTrigger == isTrigger) return;
    shape->settings.isTrigger = isTrigger;
    if (isTrigger)
        m_World->MakeTrigger(*shape);
    else
        m_World->DropTrigger(*shape);
    m_World->Assemble(*shape->actor);
}

AABB PhysicsScene::GetBounds(ShapeId id) const {
    const ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape) return {};
    btVector3 min, max;
    shape->shape->getAabb(ToBullet(World::PoseOf(*shape->actor) * shape->settings.localPose), min, max);
    return {FromBullet((min + max) / 2), FromBullet((max - min) / 2)};
}

void PhysicsScene::SetWheelTorques(ShapeId id, float motor, float brake) {
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape || !Check(motor, brake)) return;
    shape->wheel.motorTorque = motor;
    shape->wheel.brakeTorque = std::abs(brake);
    shape->actor->body->activate();
}

float PhysicsScene::GetWheelSpin(ShapeId id) const {
    const ShapeRecord* shape = m_World->shapes.Find(id);
    return shape ? shape->wheel.spin : 0;
}

} // namespace Nuvak
