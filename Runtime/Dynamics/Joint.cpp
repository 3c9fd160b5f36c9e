#include "Runtime/Dynamics/Joint.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Meshes/LocalAABB.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

static bool HasNoLength(const Vector3f& axis) { return axis.LengthSquared() < kMathEpsilon; }

static bool Differ(const Vector3f& a, const Vector3f& b) { return Distance(a, b) > 1e-4f * (1 + a.Length()); }

static bool HaveAxesChanged(const JointFrame& from, const JointFrame& to) {
    return Differ(from.axis, to.axis) || Differ(from.normal, to.normal);
}

// Life

void Joint::ResetToDefaults() {
    Super::ResetToDefaults();
    m_Anchor = {0, GetBoundsToFit(*this, {}).GetMax().y, 0};
}

void Joint::CheckConsistency() {
    Super::CheckConsistency();
    const PPtr<Rigidbody> ownBody = GetComponent<Rigidbody>();
    if (m_ConnectedBody == ownBody && ownBody.GetInstanceID() != 0) {
        ReportMessage("The m_ConnectedBody of this joint is its own body, so it is tied to the world.", kLogError,
                      GetInstanceID());
        m_ConnectedBody = nullptr;
    }
    if (HasNoLength(m_Axis))
        ReportMessage("The m_Axis of this joint has no length. [1, 0, 0] takes its place.", kLogError, GetInstanceID());
}

void Joint::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (mode == kAwakeCreated && TiesPresentBodies())
        ApplySettings();
    else
        Create();
}

void Joint::Deactivate(DeactivateMode mode) {
    Super::Deactivate(mode);
    RememberTie();
    Release();
}

void Joint::Create() {
    Release();
    Rigidbody* body = GetComponent<Rigidbody>();
    if (!body || !IsActive()) return;
    body->EnterScene();
    m_Actors[0] = body->GetActor();
    m_Actors[1] = {};
    if (Rigidbody* connected = m_ConnectedBody; connected && connected->IsActive()) {
        connected->EnterScene();
        m_Actors[1] = connected->GetActor();
    }
    if (Rigidbody* connected = m_ConnectedBody) connected->AddConnectedJoint(m_ConnectedNode);
    const JointFrame present[2] = {GetFrame(0), GetFrame(1)};
    const JointFrame* frames = IsAsRemembered(present) ? m_LastTie.frames : present;
    m_Joint = GetPhysicsScene().CreateJoint(m_Actors[0], m_Actors[1], MakeSettings(frames[0], frames[1]), this);
    if (TiesPresentBodies()) m_LastTie = {};
}

/// The first of the two to leave ends the tie. Until both are back, the joint may hold to the world, which isn't one.
void Joint::RememberTie() {
    if (m_LastTie.actors[0] || !TiesPresentBodies() || !GetComponent<Rigidbody>()) return;
    const JointSettings& joint = GetPhysicsScene().GetJoint(m_Joint);
    m_LastTie = {{m_Actors[0], m_Actors[1]}, {joint.frames[0], joint.frames[1]}, {GetFrame(0), GetFrame(1)}};
}

/// The frames on both sides say how the two stand to each other, and whether the joint's own fields have changed.
bool Joint::IsAsRemembered(const JointFrame (&frames)[2]) const {
    const auto isSame = [&](int side) {
        const JointFrame& last = m_LastTie.framesAtEnd[side];
        return m_Actors[side] == m_LastTie.actors[side] && !Differ(last.anchor, frames[side].anchor) &&
               !HaveAxesChanged(last, frames[side]);
    };
    return isSame(0) && isSame(1);
}

JointSettings Joint::MakeSettings(const JointFrame& ownFrame, const JointFrame& connectedFrame) const {
    JointSettings joint;
    joint.frames[0] = ownFrame;
    joint.frames[1] = connectedFrame;
    joint.breakForce = m_BreakForce;
    joint.breakTorque = m_BreakTorque;
    Describe(joint);
    return joint;
}

bool Joint::TiesPresentBodies() const {
    if (!GetPhysicsScene().Exists(m_Joint)) return false;
    const Rigidbody* connected = m_ConnectedBody;
    return m_Actors[1] == (connected ? connected->GetActor() : ActorId());
}

/// The frames stay, and with them the pose that counts as 0, but for the part whose field has changed.
void Joint::ApplySettings() {
    const JointFrame fixed = GetPhysicsScene().GetJoint(m_Joint).frames[0], wanted = GetFrame(0);
    if (Differ(fixed.anchor, wanted.anchor)) SetAnchor(m_Anchor);
    if (!HasWorldAxes() && HaveAxesChanged(fixed, wanted)) UpdateAxes();
    Change([this](JointSettings& joint) { joint = MakeSettings(joint.frames[0], joint.frames[1]); });
}

void Joint::Release() {
    m_ConnectedNode.RemoveFromList();
    if (m_Joint) GetPhysicsScene().DestroyJoint(std::exchange(m_Joint, {}));
}

/// From the actors' poses and not the transforms', which may be showing a pose between two steps.
JointFrame Joint::GetFrame(int side) const {
    const PhysicsScene& scene = GetPhysicsScene();
    const PhysicsPose own = scene.GetPose(m_Actors[0]), toSide = Inverse(scene.GetPose(m_Actors[side]));

    Vector3f axis = HasNoLength(m_Axis) ? Vector3f::kRight : m_Axis;
    Vector3f normal = GetNormal(axis);
    OrthonormalizeVectors(axis, normal);
    const Quaternionf turn = HasWorldAxes() ? toSide.rotation : toSide.rotation * own.rotation;

    const Vector3f anchor = GetComponent<Rigidbody>()->ToActorSpace(m_Anchor);
    return {side == 0 ? anchor : toSide * (own * anchor), turn * axis, turn * normal};
}

// Settings

void Joint::Change(const std::function<void(JointSettings&)>& change) {
    PhysicsScene& scene = GetPhysicsScene();
    if (!scene.Exists(m_Joint)) return;
    JointSettings joint = scene.GetJoint(m_Joint);
    change(joint);
    scene.SetJoint(m_Joint, joint);
}

Checked<Rigidbody> Joint::GetConnectedBody() const { return m_ConnectedBody; }

void Joint::SetConnectedBody(Rigidbody* body) {
    if (m_ConnectedBody == PPtr(body) && GetPhysicsScene().Exists(m_Joint)) return;
    m_ConnectedBody = body;
    Create();
}

void Joint::SetAnchor(const Vector3f& anchor) {
    m_Anchor = anchor;
    Change([this](JointSettings& joint) {
        for (int side = 0; side < 2; ++side) joint.frames[side].anchor = GetFrame(side).anchor;
    });
}

void Joint::SetAxis(const Vector3f& axis) {
    m_Axis = axis;
    UpdateAxes();
}

void Joint::UpdateAxes() {
    Change([this](JointSettings& joint) {
        for (int side = 0; side < 2; ++side) {
            const JointFrame frame = GetFrame(side);
            joint.frames[side] = {joint.frames[side].anchor, frame.axis, frame.normal};
        }
    });
}

void Joint::SetBreakForce(float force) {
    m_BreakForce = force;
    Change([=](JointSettings& joint) { joint.breakForce = force; });
}

void Joint::SetBreakTorque(float torque) {
    m_BreakTorque = torque;
    Change([=](JointSettings& joint) { joint.breakTorque = torque; });
}

SoftJointLimit Joint::ToRadians(SoftJointLimit limit) {
    limit.limit = DegreesToRadians(limit.limit);
    return limit;
}

void Joint::SetTwistLimits(JointSettings& joint, const SoftJointLimit& low, const SoftJointLimit& high) {
    joint.lowTwistLimit = ToRadians(low);
    joint.highTwistLimit = ToRadians(high);
    if (low.limit > high.limit) std::swap(joint.lowTwistLimit, joint.highTwistLimit);
}

template <class TransferFunction> void Joint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_ConnectedBody, "m_ConnectedBody");
}

IMPLEMENT_CLASS(Joint)

} // namespace Nuvak
