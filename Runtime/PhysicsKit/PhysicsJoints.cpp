// The part of PhysicsScene that ties actors together.

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/JointConstraint.h"
#include "Runtime/PhysicsKit/PhysicsChecks.h"
#include "Runtime/PhysicsKit/SceneWorld.h"

namespace Nuvak {

namespace {

bool IsValid(const JointFrame& frame) {
    return IsFinite(frame.anchor) && std::abs(frame.axis.LengthSquared() - 1) < 0.01f &&
           std::abs(frame.normal.LengthSquared() - 1) < 0.01f && std::abs(Dot(frame.axis, frame.normal)) < 0.01f;
}

bool IsValid(const SoftJointLimit& limit) {
    return IsFinite(limit.limit) && IsAmount(limit.bounciness) && IsAmount(limit.spring) && IsAmount(limit.damper);
}

bool IsValid(const JointDrive& drive) {
    return IsAmount(drive.positionSpring) && IsAmount(drive.positionDamper) && drive.maximumForce >= 0;
}

bool IsValid(const JointMotorSettings& motor) { return IsFinite(motor.targetVelocity) && motor.force >= 0; }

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

void PhysicsScene::World::UpdateFrames(JointRecord& joint) {
    if (!joint.constraint) return;
    btTransform frames[2];
    for (int side = 0; side < 2; ++side) {
        frames[side] = TransformOf(joint.settings.frames[side]);
        if (joint.actors[side]) frames[side] = ToBullet(Inverse(joint.actors[side]->massFrame)) * frames[side];
    }
    joint.constraint->SetFrames(frames[0], frames[1]);
}

void PhysicsScene::World::Connect(JointRecord& joint) {
    ActorRecord *first = joint.actors[0], *second = joint.actors[1];
    const bool holds = !joint.isBroken && first->isActive && (!second || second->isActive);
    if (holds == (joint.constraint != nullptr)) return;
    if (holds) {
        btRigidBody& secondBody = second ? *second->body : btTypedConstraint::getFixedBody();
        joint.constraint = std::make_unique<JointConstraint>(*first->body, secondBody, joint.settings);
        joint.constraint->setUserConstraintId(static_cast<int>(joint.id.index));
        UpdateFrames(joint);
        simulation->addConstraint(joint.constraint.get(), second != nullptr);
        holdingJoints.push_back(joint.holdingNode);
    } else {
        simulation->removeConstraint(joint.constraint.get());
        joint.constraint.reset();
        joint.holdingNode.RemoveFromList();
    }
    Wake(joint);
}

void PhysicsScene::World::Wake(const JointRecord& joint) {
    for (const ActorRecord* actor : joint.actors)
        if (actor) actor->body->activate();
}

void PhysicsScene::World::Remove(JointRecord& joint) {
    joint.isBroken = true;
    Connect(joint);
    for (ActorRecord* actor : joint.actors)
        if (actor) std::erase(actor->joints, &joint);
    joints.Remove(joint.id);
}

void PhysicsScene::World::BreakJoints(float seconds) {
    jointBreaks.clear();
    for (const JointRecord& joint : holdingJoints) {
        const float force = joint.constraint->GetLinearImpulse().length() / seconds;
        const float torque = joint.constraint->GetAngularImpulse().length() / seconds;
        if (force < joint.settings.breakForce && torque < joint.settings.breakTorque) continue;
        jointBreaks.push_back({joint.id, std::max(force, torque) * seconds});
    }
    for (const JointBreakReport& report : jointBreaks) {
        JointRecord& joint = *joints.Find(report.joint);
        joint.isBroken = true;
        Connect(joint);
    }
}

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

} // namespace Nuvak
