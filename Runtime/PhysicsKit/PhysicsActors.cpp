// The part of PhysicsScene that makes, moves and drives actors.

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/MassProperties.h"
#include "Runtime/PhysicsKit/PhysicsChecks.h"
#include "Runtime/PhysicsKit/SceneWorld.h"

#include <algorithm>

namespace Nuvak {

/// Smaller masses count as 0: any push would overflow their speed.
static constexpr float kLeastMass = 1e-7f;

bool CheckMass(float mass) {
    if (!Check(mass)) return false;
    if (mass >= kLeastMass) return true;
    ReportMessage("The mass of a body must be above 0.");
    return false;
}

ActorId PhysicsScene::World::AddActor(const PhysicsPose& pose, const BodySettings& body, bool isStatic,
                                      void* userData) {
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

PhysicsPose PhysicsScene::World::PoseOf(const ActorRecord& actor) {
    return FromBullet(actor.body->getWorldTransform()) * Inverse(actor.massFrame);
}

void PhysicsScene::World::Place(ActorRecord& actor, PhysicsPose pose) {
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

void PhysicsScene::World::UpdateLayers(ActorRecord& actor) {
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

void PhysicsScene::World::Assemble(ActorRecord& actor) {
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

void PhysicsScene::World::ApplyMass(ActorRecord& actor) {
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

void PhysicsScene::World::ApplyFreeze(ActorRecord& actor) {
    const auto factor = [&](uint32_t flag) { return actor.settings.freeze & flag ? 0.0f : 1.0f; };
    actor.body->setLinearFactor({factor(kFreezePositionX), factor(kFreezePositionY), factor(kFreezePositionZ)});
    actor.body->setAngularFactor({factor(kFreezeRotationX), factor(kFreezeRotationY), factor(kFreezeRotationZ)});
    actor.body->updateInertiaTensor();
}

void PhysicsScene::World::SetMassFrame(ActorRecord& actor, const PhysicsPose& frame) {
    if (frame == actor.massFrame) return;
    const PhysicsPose pose = PoseOf(actor);
    actor.massFrame = frame;
    actor.body->setWorldTransform(ToBullet(pose * frame));
    Assemble(actor);
}

void PhysicsScene::World::EnterWorld(ActorRecord& actor) {
    simulation->AddActor(actor);
    for (ShapeRecord* shape : actor.shapes)
        if (shape->trigger) simulation->AddTrigger(*shape);
}

void PhysicsScene::World::LeaveWorld(ActorRecord& actor) {
    for (ShapeRecord* shape : actor.shapes)
        if (shape->trigger) simulation->RemoveTrigger(*shape);
    simulation->RemoveActor(actor);
}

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

} // namespace Nuvak
