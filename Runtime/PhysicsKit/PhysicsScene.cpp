#include "Runtime/PhysicsKit/PhysicsScene.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/CollisionMeshData.h"
#include "Runtime/PhysicsKit/MassProperties.h"
#include "Runtime/PhysicsKit/PhysicsWorld.h"
#include "Runtime/PhysicsKit/SceneQueries.h"
#include "Runtime/PhysicsKit/SurfaceShapes.h"
#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/LogReporter.h"

#include <BulletCollision/CollisionDispatch/btDefaultCollisionConfiguration.h>
#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btEmptyShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

/// Bullet keeps hulls this far apart.
constexpr float kHullMargin = 0.01f;

/// Smaller masses count as 0: any push would overflow their speed.
constexpr float kLeastMass = 1e-7f;

/// Greater values count as infinite: they would become so in the next step.
bool IsFinite(float value) { return std::abs(value) < 1e15f; }
bool IsFinite(const Vector3f& v) { return IsFinite(v.x) && IsFinite(v.y) && IsFinite(v.z); }
bool IsFinite(const Quaternionf& q) { return IsFinite(q.x) && IsFinite(q.y) && IsFinite(q.z) && IsFinite(q.w); }
bool IsFinite(const PhysicsPose& pose) { return IsFinite(pose.position) && IsFinite(pose.rotation); }

/// Whether all values can be used. Says so when not.
template <class... Values> bool Check(const Values&... values) {
    if ((IsFinite(values) && ...)) return true;
    ReportMessage("Invalid parameter because it was infinity or nan.");
    return false;
}

bool CheckLayer(int layer) {
    if (layer >= 0 && layer < kLayerCount) return true;
    ReportMessage("A layer of a shape must be between 0 and 31.");
    return false;
}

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
            shape->setMargin(kHullMargin);
            shape->initializePolyhedralFeatures();
            return shape;
        }
        /// For its bounds only.
        std::unique_ptr<btCollisionShape> operator()(const WheelGeometry& wheel) const {
            return std::make_unique<btSphereShape>(wheel.radius);
        }
    } make{mustBeConvex};
    return std::visit(make, geometry);
}

bool IsValid(const JointFrame& frame) {
    return IsFinite(frame.anchor) && std::abs(frame.axis.LengthSquared() - 1) < 0.01f &&
           std::abs(frame.normal.LengthSquared() - 1) < 0.01f && std::abs(Dot(frame.axis, frame.normal)) < 0.01f;
}

bool IsAmount(float value) { return value >= 0 && IsFinite(value); }

bool IsValid(const SoftJointLimit& limit) {
    return IsFinite(limit.limit) && IsAmount(limit.bounciness) && IsAmount(limit.spring) && IsAmount(limit.damper);
}

bool IsValid(const JointDrive& drive) {
    return IsAmount(drive.positionSpring) && IsAmount(drive.positionDamper) && drive.maximumForce >= 0;
}

bool IsValid(const JointMotorSettings& motor) { return IsFinite(motor.targetVelocity) && motor.force >= 0; }

bool IsPositive(float value) { return value > 0 && IsFinite(value); }

bool IsValid(const WheelFrictionCurve& curve) {
    return IsPositive(curve.extremumSlip) && IsPositive(curve.asymptoteSlip - curve.extremumSlip) &&
           IsPositive(curve.extremumValue) && IsPositive(curve.asymptoteValue) && IsAmount(curve.stiffnessFactor);
}

template <class... Parts> bool AreValid(const Parts&... parts) { return (IsValid(parts) && ...); }

bool IsValid(const JointSettings& joint) {
    const auto isAngle = [](float angle) { return std::abs(angle) <= kPi + kMathEpsilon; };
    return AreValid(joint.frames[0], joint.frames[1], joint.linearLimit, joint.lowTwistLimit, joint.highTwistLimit,
                    joint.swing1Limit, joint.swing2Limit, joint.linearDrive[0], joint.linearDrive[1],
                    joint.linearDrive[2], joint.twistDrive, joint.swingDrive, joint.slerpDrive, joint.twistMotor) &&
           joint.leastDistance >= 0 && joint.leastDistance <= joint.linearLimit.limit &&
           isAngle(joint.lowTwistLimit.limit) && isAngle(joint.highTwistLimit.limit) &&
           joint.lowTwistLimit.limit <= joint.highTwistLimit.limit && isAngle(joint.swing1Limit.limit) &&
           joint.swing1Limit.limit >= 0 && isAngle(joint.swing2Limit.limit) && joint.swing2Limit.limit >= 0 &&
           IsFinite(joint.targetPosition) && IsFinite(joint.targetVelocity) && IsFinite(joint.targetRotation) &&
           IsFinite(joint.targetAngularVelocity) && joint.breakForce >= 0 && joint.breakTorque >= 0;
}

btTransform TransformOf(const JointFrame& frame) {
    const btVector3 x = ToBullet(frame.axis), y = ToBullet(frame.normal), z = x.cross(y);
    return btTransform(btMatrix3x3(x.x(), y.x(), z.x(), x.y(), y.y(), z.y(), x.z(), y.z(), z.z()),
                       ToBullet(frame.anchor));
}

} // namespace

bool CheckMass(float mass) {
    if (!Check(mass)) return false;
    if (mass >= kLeastMass) return true;
    ReportMessage("The mass of a body must be above 0.");
    return false;
}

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
                   AreValid(wheel.forward, wheel.sideways);
        }
    } hasSize;
    return std::visit(hasSize, geometry);
}

struct PhysicsScene::World {
    btDefaultCollisionConfiguration configuration;
    std::unique_ptr<PhysicsWorld> simulation = std::make_unique<PhysicsWorld>(configuration);
    RecordTable<ActorRecord> actors;
    RecordTable<ShapeRecord> shapes;
    RecordTable<JointRecord> joints;
    RecordTable<MaterialRecord> materials;
    SurfaceMaterial defaultMaterial;
    std::vector<JointRecord*> holdingJoints;
    std::vector<JointBreakReport> jointBreaks;
    btEmptyShape noShape;

    SurfaceMaterial& FindMaterial(MaterialId id) {
        MaterialRecord* material = materials.Find(id);
        return material ? material->material : defaultMaterial;
    }

    /// Null for an actor that never moves, too.
    ActorRecord* FindBody(ActorId id) {
        ActorRecord* actor = actors.Find(id);
        return actor && !actor->isStatic ? actor : nullptr;
    }

    ActorId AddActor(const PhysicsPose& pose, const BodySettings& body, bool isStatic, void* userData) {
        if (!Check(pose)) return {};
        const auto [id, actor] = actors.Add();
        actor.id = id;
        actor.userData = userData;
        actor.isStatic = isStatic;
        actor.settings = body;
        actor.body = std::make_unique<btRigidBody>(0, nullptr, &noShape);
        actor.body->setUserPointer(&actor);
        actor.body->setFlags(BT_DISABLE_WORLD_GRAVITY);
        ApplyMass(actor);
        ApplyFreeze(actor);
        Place(actor, pose);
        EnterWorld(actor);
        return id;
    }

    static PhysicsPose PoseOf(const ActorRecord& actor) {
        return FromBullet(actor.body->getWorldTransform()) * Inverse(actor.massFrame);
    }

    /// Puts the actor there without any motion towards it.
    void Place(ActorRecord& actor, PhysicsPose pose) {
        pose.rotation = NormalizeSafe(pose.rotation);
        const btTransform transform = ToBullet(pose * actor.massFrame);
        actor.body->setCenterOfMassTransform(transform);
        actor.body->setInterpolationWorldTransform(transform);
        actor.kinematicTarget.reset();
        simulation->UpdateBounds(*actor.body);
        for (const JointRecord* joint : actor.joints) Wake(*joint);
        for (ShapeRecord* shape : actor.shapes)
            if (shape->trigger) {
                shape->trigger->setWorldTransform(ToBullet(pose * shape->settings.localPose));
                simulation->UpdateBounds(*shape->trigger);
            }
    }

    void UpdateLayers(ActorRecord& actor) {
        const auto& matrix = simulation->GetContactDispatcher().collidingLayers;
        uint32_t layers = 0, colliding = 0;
        for (const ShapeRecord* shape : actor.shapes) {
            const int layer = shape->settings.layer;
            if (shape->trigger) {
                SetLayers(*shape->trigger, 1u << layer, matrix[layer]);
                continue;
            }
            layers |= 1u << layer;
            colliding |= matrix[layer];
        }
        SetLayers(*actor.body, layers, colliding);
    }

    /// Gives the body what its solid shapes make up together. A single one that stands in the mass frame is taken as it
    /// is, since Bullet is slower with a compound of one.
    void Assemble(ActorRecord& actor) {
        const PhysicsPose pose = PoseOf(actor);
        std::vector<ShapeRecord*> solids;
        std::ranges::copy_if(actor.shapes, std::back_inserter(solids), &ShapeRecord::IsSolid);
        actor.wheels.clear();
        std::ranges::copy_if(actor.shapes, std::back_inserter(actor.wheels), &ShapeRecord::IsWheel);
        if (actor.isStatic) actor.massFrame = solids.size() == 1 ? solids[0]->settings.localPose : PhysicsPose{};

        simulation->ForgetContacts(*actor.body);
        std::unique_ptr<btCompoundShape> compound;
        if (solids.empty()) {
            actor.body->setCollisionShape(&noShape);
        } else if (solids.size() == 1 && solids[0]->settings.localPose == actor.massFrame) {
            actor.body->setCollisionShape(solids[0]->shape.get());
        } else {
            compound = std::make_unique<btCompoundShape>(false, static_cast<int>(solids.size()));
            const PhysicsPose toMassFrame = Inverse(actor.massFrame);
            for (const ShapeRecord* solid : solids)
                compound->addChildShape(ToBullet(toMassFrame * solid->settings.localPose), solid->shape.get());
            actor.body->setCollisionShape(compound.get());
        }
        actor.compound = std::move(compound);
        actor.body->setWorldTransform(ToBullet(pose * actor.massFrame));
        actor.body->setInterpolationWorldTransform(actor.body->getWorldTransform());
        actor.body->updateInertiaTensor();
        UpdateLayers(actor);
        for (JointRecord* joint : actor.joints) UpdateFrames(*joint);
        simulation->UpdateBounds(*actor.body);
    }

    void ApplyMass(ActorRecord& actor) {
        btRigidBody& body = *actor.body;
        const BodySettings& settings = actor.settings;
        int flags =
            body.getCollisionFlags() & ~(btCollisionObject::CF_KINEMATIC_OBJECT | btCollisionObject::CF_STATIC_OBJECT);
        if (actor.isStatic) {
            flags |= btCollisionObject::CF_STATIC_OBJECT;
        } else if (settings.isKinematic) {
            body.setMassProps(0, btVector3(0, 0, 0));
            flags |= btCollisionObject::CF_KINEMATIC_OBJECT;
        } else {
            body.setMassProps(settings.mass, ToBullet(actor.inertia));
        }
        body.setCollisionFlags(flags);
        body.updateInertiaTensor();
    }

    void ApplyFreeze(ActorRecord& actor) {
        const auto factor = [&](uint32_t flag) { return actor.settings.freeze & flag ? 0.0f : 1.0f; };
        actor.body->setLinearFactor({factor(kFreezePositionX), factor(kFreezePositionY), factor(kFreezePositionZ)});
        actor.body->setAngularFactor({factor(kFreezeRotationX), factor(kFreezeRotationY), factor(kFreezeRotationZ)});
        actor.body->updateInertiaTensor();
    }

    void SetMassFrame(ActorRecord& actor, const PhysicsPose& frame) {
        if (frame == actor.massFrame) return;
        const PhysicsPose pose = PoseOf(actor);
        actor.massFrame = frame;
        actor.body->setWorldTransform(ToBullet(pose * frame));
        Assemble(actor);
    }

    /// False, with the shape as it was, when the shape can't be had.
    bool Build(ShapeRecord& shape) {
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

    void MakeTrigger(ShapeRecord& shape) {
        const ActorRecord& actor = *shape.actor;
        shape.trigger = std::make_unique<btCollisionObject>();
        shape.trigger->setCollisionShape(shape.shape.get());
        shape.trigger->setCollisionFlags(btCollisionObject::CF_NO_CONTACT_RESPONSE);
        shape.trigger->setUserPointer(shape.actor);
        shape.trigger->setWorldTransform(ToBullet(PoseOf(actor) * shape.settings.localPose));
        if (actor.isStatic) shape.trigger->forceActivationState(ISLAND_SLEEPING);
        if (actor.isActive) simulation->AddTrigger(shape);
    }

    void DropTrigger(ShapeRecord& shape) {
        if (shape.actor->isActive) simulation->RemoveTrigger(shape);
        shape.trigger.reset();
    }

    void Remove(ShapeRecord& shape) {
        ActorRecord& actor = *shape.actor;
        std::erase(actor.shapes, &shape);
        if (shape.trigger)
            DropTrigger(shape);
        else
            Assemble(actor);
        shapes.Remove(shape.id);
    }

    void EnterWorld(ActorRecord& actor) {
        simulation->AddActor(actor);
        for (ShapeRecord* shape : actor.shapes)
            if (shape->trigger) simulation->AddTrigger(*shape);
    }

    void LeaveWorld(ActorRecord& actor) {
        for (ShapeRecord* shape : actor.shapes)
            if (shape->trigger) simulation->RemoveTrigger(*shape);
        simulation->RemoveActor(actor);
    }

    void UpdateFrames(JointRecord& joint) {
        if (!joint.constraint) return;
        btTransform frames[2];
        for (int side = 0; side < 2; ++side) {
            frames[side] = TransformOf(joint.settings.frames[side]);
            if (joint.actors[side]) frames[side] = ToBullet(Inverse(joint.actors[side]->massFrame)) * frames[side];
        }
        joint.constraint->SetFrames(frames[0], frames[1]);
    }

    /// A joint holds while both of its actors are there.
    void Connect(JointRecord& joint) {
        ActorRecord *first = joint.actors[0], *second = joint.actors[1];
        const bool holds = !joint.isBroken && first->isActive && (!second || second->isActive);
        if (holds == (joint.constraint != nullptr)) return;
        if (holds) {
            btRigidBody& secondBody = second ? *second->body : btTypedConstraint::getFixedBody();
            joint.constraint = std::make_unique<JointConstraint>(*first->body, secondBody, joint.settings);
            joint.constraint->setUserConstraintId(static_cast<int>(joint.id.index));
            UpdateFrames(joint);
            simulation->addConstraint(joint.constraint.get(), second != nullptr);
            holdingJoints.push_back(&joint);
        } else {
            simulation->removeConstraint(joint.constraint.get());
            joint.constraint.reset();
            std::erase(holdingJoints, &joint);
        }
        Wake(joint);
    }

    static void Wake(const JointRecord& joint) {
        for (const ActorRecord* actor : joint.actors)
            if (actor) actor->body->activate();
    }

    void Remove(JointRecord& joint) {
        joint.isBroken = true;
        Connect(joint);
        for (ActorRecord* actor : joint.actors)
            if (actor) std::erase(actor->joints, &joint);
        joints.Remove(joint.id);
    }

    void BreakJoints(float seconds) {
        jointBreaks.clear();
        for (JointRecord* joint : holdingJoints) {
            const float force = joint->constraint->GetLinearImpulse().length() / seconds;
            const float torque = joint->constraint->GetAngularImpulse().length() / seconds;
            if (force < joint->settings.breakForce && torque < joint->settings.breakTorque) continue;
            jointBreaks.push_back({joint->id, std::max(force, torque) * seconds});
        }
        for (const JointBreakReport& report : jointBreaks) {
            JointRecord& joint = *joints.Find(report.joint);
            joint.isBroken = true;
            Connect(joint);
        }
    }
};

PhysicsScene::PhysicsScene() : m_World(std::make_unique<World>()) {}

PhysicsScene::~PhysicsScene() {
    m_World->joints.ForEach([&](JointRecord& joint) { m_World->Remove(joint); });
    m_World->actors.ForEach([&](ActorRecord& actor) { DestroyActor(actor.id); });
}

void PhysicsScene::SetLayersCollide(int layerA, int layerB, bool collide) {
    if (!CheckLayer(layerA) || !CheckLayer(layerB) || GetLayersCollide(layerA, layerB) == collide) return;
    auto& matrix = m_World->simulation->GetContactDispatcher().collidingLayers;
    matrix[layerA] ^= 1u << layerB;
    if (layerA != layerB) matrix[layerB] ^= 1u << layerA;

    const uint32_t changed = 1u << layerA | 1u << layerB;
    m_World->actors.ForEach([&](ActorRecord& actor) {
        m_World->UpdateLayers(actor);
        if (!(static_cast<uint32_t>(actor.body->getUserIndex()) & changed)) return;
        m_World->simulation->ForgetContacts(*actor.body);
        actor.body->activate();
    });
}

bool PhysicsScene::GetLayersCollide(int layerA, int layerB) const {
    return m_World->simulation->GetContactDispatcher().collidingLayers[layerA] >> layerB & 1;
}

void PhysicsScene::Step(float seconds) {
    AssertMainThread();
    if (!Check(seconds) || seconds <= 0) return;
    m_World->simulation->Step(settings, seconds);
    m_World->BreakJoints(seconds);
}

bool PhysicsScene::Restart() {
    if (m_World->simulation->getNumCollisionObjects() > 0) return false;
    const auto layers = m_World->simulation->GetContactDispatcher().collidingLayers;
    m_World->simulation = std::make_unique<PhysicsWorld>(m_World->configuration);
    m_World->simulation->GetContactDispatcher().collidingLayers = layers;
    m_World->jointBreaks.clear();
    return true;
}

std::span<const ContactReport> PhysicsScene::GetContactReports() const { return m_World->simulation->contactReports; }
std::span<const ShapeContact> PhysicsScene::GetContactPoints() const { return m_World->simulation->contactPoints; }
std::span<const TriggerReport> PhysicsScene::GetTriggerReports() const { return m_World->simulation->triggerReports; }
std::span<const JointBreakReport> PhysicsScene::GetJointBreakReports() const { return m_World->jointBreaks; }

// Materials ---------------------------------------------------------------------------------------------------------

MaterialId PhysicsScene::CreateMaterial(const SurfaceMaterial& material) {
    const auto [id, record] = m_World->materials.Add();
    record.material = material;
    return id;
}

void PhysicsScene::SetMaterial(MaterialId id, const SurfaceMaterial& material) { m_World->FindMaterial(id) = material; }

const SurfaceMaterial& PhysicsScene::GetMaterial(MaterialId id) const { return m_World->FindMaterial(id); }

void PhysicsScene::DestroyMaterial(MaterialId id) {
    if (!m_World->materials.Find(id)) return;
    m_World->materials.Remove(id);
    m_World->shapes.ForEach(
        [&](ShapeRecord& shape) { shape.material = &m_World->FindMaterial(shape.settings.material); });
}

// Actors ------------------------------------------------------------------------------------------------------------

ActorId PhysicsScene::CreateStaticActor(const PhysicsPose& pose, void* userData) {
    return m_World->AddActor(pose, {}, true, userData);
}

ActorId PhysicsScene::CreateBody(const PhysicsPose& pose, const BodySettings& body, void* userData) {
    if (!Check(body.drag, body.angularDrag, body.maxAngularVelocity) || !CheckMass(body.mass)) return {};
    return m_World->AddActor(pose, body, false, userData);
}

void PhysicsScene::DestroyActor(ActorId id) {
    ActorRecord* actor = m_World->actors.Find(id);
    if (!actor) return;
    while (!actor->joints.empty()) m_World->Remove(*actor->joints.back());
    if (actor->isActive) m_World->LeaveWorld(*actor);
    for (const ShapeRecord* shape : actor->shapes) m_World->shapes.Remove(shape->id);
    m_World->actors.Remove(id);
}

bool PhysicsScene::Exists(ActorId id) const { return m_World->actors.Find(id) != nullptr; }

void* PhysicsScene::GetUserData(ActorId id) const {
    const ActorRecord* actor = m_World->actors.Find(id);
    return actor ? actor->userData : nullptr;
}

void PhysicsScene::SetActive(ActorId id, bool active) {
    ActorRecord* actor = m_World->actors.Find(id);
    if (!actor || actor->isActive == active) return;
    actor->isActive = active;
    if (active) m_World->EnterWorld(*actor);
    for (JointRecord* joint : actor->joints) m_World->Connect(*joint);
    if (!active) m_World->LeaveWorld(*actor);
}

void PhysicsScene::SetContactReporting(ActorId id, ContactReporting reporting) {
    if (ActorRecord* actor = m_World->actors.Find(id)) actor->reporting = reporting;
}

const BodySettings& PhysicsScene::GetBody(ActorId id) const {
    static const BodySettings kNone;
    const ActorRecord* actor = m_World->FindBody(id);
    return actor ? actor->settings : kNone;
}

PhysicsPose PhysicsScene::GetPose(ActorId id) const {
    const ActorRecord* actor = m_World->actors.Find(id);
    return actor ? World::PoseOf(*actor) : PhysicsPose{};
}

void PhysicsScene::SetPose(ActorId id, const PhysicsPose& pose) {
    ActorRecord* actor = m_World->actors.Find(id);
    if (actor && Check(pose)) m_World->Place(*actor, pose);
}

void PhysicsScene::SetKinematicTarget(ActorId id, const PhysicsPose& pose) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || !actor->settings.isKinematic || !Check(pose)) return;
    actor->kinematicTarget = PhysicsPose{pose.position, NormalizeSafe(pose.rotation)};
    actor->body->activate(true);
    for (const JointRecord* joint : actor->joints) World::Wake(*joint);
}

void PhysicsScene::SetMass(ActorId id, float mass) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || !CheckMass(mass)) return;
    actor->inertia *= mass / std::exchange(actor->settings.mass, mass);
    m_World->ApplyMass(*actor);
}

void PhysicsScene::UpdateMassFromShapes(ActorId id) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor) return;
    std::vector<ShapeRecord*> solids;
    std::ranges::copy_if(actor->shapes, std::back_inserter(solids), &ShapeRecord::HasMass);
    const MassDistribution distribution = DistributeMass(actor->settings.mass, solids);
    actor->inertia = distribution.inertia;
    m_World->SetMassFrame(*actor, distribution.frame);
    m_World->ApplyMass(*actor);
}

void PhysicsScene::SetCenterOfMass(ActorId id, const Vector3f& localCenter) {
    ActorRecord* actor = m_World->FindBody(id);
    if (actor && Check(localCenter)) m_World->SetMassFrame(*actor, {localCenter, actor->massFrame.rotation});
}

Vector3f PhysicsScene::GetCenterOfMass(ActorId id) const {
    const ActorRecord* actor = m_World->FindBody(id);
    return actor ? actor->massFrame.position : Vector3f::kZero;
}

void PhysicsScene::SetDrag(ActorId id, float drag) {
    if (ActorRecord* actor = m_World->FindBody(id); actor && Check(drag)) actor->settings.drag = drag;
}

void PhysicsScene::SetAngularDrag(ActorId id, float drag) {
    if (ActorRecord* actor = m_World->FindBody(id); actor && Check(drag)) actor->settings.angularDrag = drag;
}

void PhysicsScene::SetMaxAngularVelocity(ActorId id, float radiansPerSecond) {
    ActorRecord* actor = m_World->FindBody(id);
    if (actor && Check(radiansPerSecond)) actor->settings.maxAngularVelocity = std::max(radiansPerSecond, 0.0f);
}

void PhysicsScene::SetUseGravity(ActorId id, bool useGravity) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor) return;
    actor->settings.useGravity = useGravity;
    if (useGravity) actor->body->activate();
}

void PhysicsScene::SetFreeze(ActorId id, uint32_t freezeFlags) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor) return;
    actor->settings.freeze = freezeFlags & kFreezeAll;
    m_World->ApplyFreeze(*actor);
    actor->body->activate();
}

void PhysicsScene::SetKinematic(ActorId id, bool kinematic) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || actor->settings.isKinematic == kinematic) return;
    // Bullet keeps the two kinds in different lists.
    if (actor->isActive) m_World->LeaveWorld(*actor);
    actor->settings.isKinematic = kinematic;
    actor->kinematicTarget.reset();
    actor->force = actor->torque = Vector3f::kZero;
    if (kinematic) {
        actor->body->setLinearVelocity({0, 0, 0});
        actor->body->setAngularVelocity({0, 0, 0});
    }
    m_World->ApplyMass(*actor);
    for (ShapeRecord* shape : actor->shapes)
        if (std::holds_alternative<MeshGeometry>(shape->settings.geometry)) m_World->Build(*shape);
    if (actor->isActive) m_World->EnterWorld(*actor);
    for (const JointRecord* joint : actor->joints)
        if (joint->constraint) joint->constraint->ForgetImpulses();
    actor->body->activate(true);
}

void PhysicsScene::SetContinuous(ActorId id, bool continuous, bool sweepsBodies) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor) return;
    actor->settings.isContinuous = continuous;
    actor->settings.sweepsBodies = sweepsBodies;
}

Vector3f PhysicsScene::GetVelocity(ActorId id) const {
    const ActorRecord* actor = m_World->FindBody(id);
    return actor ? FromBullet(actor->body->getLinearVelocity()) : Vector3f::kZero;
}

void PhysicsScene::SetVelocity(ActorId id, const Vector3f& velocity) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || actor->settings.isKinematic || !Check(velocity)) return;
    actor->body->setLinearVelocity(ToBullet(velocity) * actor->body->getLinearFactor());
    actor->body->activate();
}

Vector3f PhysicsScene::GetAngularVelocity(ActorId id) const {
    const ActorRecord* actor = m_World->FindBody(id);
    return actor ? FromBullet(actor->body->getAngularVelocity()) : Vector3f::kZero;
}

void PhysicsScene::SetAngularVelocity(ActorId id, const Vector3f& velocity) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || actor->settings.isKinematic || !Check(velocity)) return;
    actor->body->setAngularVelocity(ToBullet(velocity) * actor->body->getAngularFactor());
    actor->body->activate();
}

void PhysicsScene::AddForce(ActorId id, const Vector3f& force, ForceMode mode) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || actor->settings.isKinematic || !Check(force)) return;
    btRigidBody& body = *actor->body;
    switch (mode) {
    case ForceMode::Force: actor->force += force; break;
    case ForceMode::Acceleration: actor->force += force * actor->settings.mass; break;
    case ForceMode::Impulse: body.applyCentralImpulse(ToBullet(force)); break;
    case ForceMode::VelocityChange: body.applyCentralImpulse(ToBullet(force * actor->settings.mass)); break;
    }
    body.activate();
}

void PhysicsScene::AddTorque(ActorId id, const Vector3f& torque, ForceMode mode) {
    ActorRecord* actor = m_World->FindBody(id);
    if (!actor || actor->settings.isKinematic || !Check(torque)) return;
    btRigidBody& body = *actor->body;
    UncoupleFrozenTurns(body);
    const auto forVelocity = [&] { return body.getInvInertiaTensorWorld().inverse() * ToBullet(torque); };
    switch (mode) {
    case ForceMode::Force: actor->torque += torque; break;
    case ForceMode::Acceleration: actor->torque += FromBullet(forVelocity()); break;
    case ForceMode::Impulse: body.applyTorqueImpulse(ToBullet(torque)); break;
    case ForceMode::VelocityChange: body.applyTorqueImpulse(forVelocity()); break;
    }
    body.activate();
}

void PhysicsScene::AddForceAtPosition(ActorId id, const Vector3f& force, const Vector3f& position, ForceMode mode) {
    const ActorRecord* actor = m_World->FindBody(id);
    if (!actor || !Check(force, position)) return;
    const Vector3f lever = position - FromBullet(actor->body->getCenterOfMassPosition());
    const bool ignoresMass = mode == ForceMode::VelocityChange || mode == ForceMode::Acceleration;
    const Vector3f realForce = ignoresMass ? force * actor->settings.mass : force;
    const bool isInstant = mode == ForceMode::VelocityChange || mode == ForceMode::Impulse;
    AddForce(id, force, mode);
    AddTorque(id, Cross(lever, realForce), isInstant ? ForceMode::Impulse : ForceMode::Force);
}

bool PhysicsScene::IsSleeping(ActorId id) const {
    const ActorRecord* actor = m_World->actors.Find(id);
    return !actor || !actor->isActive || !actor->body->isActive();
}

void PhysicsScene::WakeUp(ActorId id) {
    if (ActorRecord* actor = m_World->FindBody(id)) actor->body->activate(true);
}

// Shapes ------------------------------------------------------------------------------------------------------------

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
    shape.material = &m_World->FindMaterial(settings.material);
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

bool PhysicsScene::Exists(ShapeId id) const { return m_World->shapes.Find(id) != nullptr; }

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
    ShapeRecord* shape = m_World->shapes.Find(id);
    if (!shape) return;
    shape->settings.material = material;
    shape->material = &m_World->FindMaterial(material);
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

// Joints ------------------------------------------------------------------------------------------------------------

JointId PhysicsScene::CreateJoint(ActorId actor, ActorId connected, const JointSettings& settings, void* userData) {
    ActorRecord *first = m_World->FindBody(actor), *second = m_World->actors.Find(connected);
    if (!first || first == second || (connected && !second)) {
        ReportMessage("A joint needs a body, and something else to tie it to.");
        return {};
    }
    if (!IsValid(settings)) {
        ReportMessage("The settings of a joint are outside of their ranges.");
        return {};
    }
    const auto [id, joint] = m_World->joints.Add();
    joint.id = id;
    joint.userData = userData;
    joint.actors[0] = first;
    joint.actors[1] = second;
    joint.settings = settings;
    first->joints.push_back(&joint);
    if (second) second->joints.push_back(&joint);
    m_World->Connect(joint);
    return id;
}

void PhysicsScene::DestroyJoint(JointId id) {
    if (JointRecord* joint = m_World->joints.Find(id)) m_World->Remove(*joint);
}

bool PhysicsScene::Exists(JointId id) const { return m_World->joints.Find(id) != nullptr; }

bool PhysicsScene::IsBroken(JointId id) const {
    const JointRecord* joint = m_World->joints.Find(id);
    return joint && joint->isBroken;
}

void* PhysicsScene::GetUserData(JointId id) const {
    const JointRecord* joint = m_World->joints.Find(id);
    return joint ? joint->userData : nullptr;
}

const JointSettings& PhysicsScene::GetJoint(JointId id) const {
    static const JointSettings kNone;
    const JointRecord* joint = m_World->joints.Find(id);
    return joint ? joint->settings : kNone;
}

bool PhysicsScene::SetJoint(JointId id, const JointSettings& settings) {
    JointRecord* joint = m_World->joints.Find(id);
    if (!joint) return false;
    if (!IsValid(settings)) {
        ReportMessage("The settings of a joint are outside of their ranges.");
        return false;
    }
    joint->settings = settings;
    m_World->UpdateFrames(*joint);
    World::Wake(*joint);
    return true;
}

// Queries -----------------------------------------------------------------------------------------------------------

bool PhysicsScene::RaycastAny(const Vector3f& origin, const Vector3f& direction, float distance,
                              uint32_t layers) const {
    ShapeHit hit;
    return Raycast(origin, direction, distance, hit, layers);
}

bool PhysicsScene::Raycast(const Vector3f& origin, const Vector3f& direction, float distance, ShapeHit& hit,
                           uint32_t layers) const {
    if (!Check(origin, direction)) return false;
    return Sweep(*m_World->simulation, ToBullet(origin), ToBullet(direction), distance, 0, layers, hit);
}

void PhysicsScene::OverlapSphere(const Vector3f& center, float radius, std::vector<ShapeId>& shapes,
                                 uint32_t layers) const {
    shapes.clear();
    if (Check(center, radius) && radius > 0) Overlap(*m_World->simulation, ToBullet(center), radius, layers, shapes);
}

} // namespace Nuvak
