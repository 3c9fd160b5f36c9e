#include "Game/Objects/JointedParts.h"

#include "Game/GameState.h"
#include "Game/Layers.h"
#include "Game/Levels/LevelBuilder.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Objects/ThingSounds.h"
#include "Game/Replay/ReplaySounds.h"
#include "Game/Support/HasPassed.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kLargePushFactor = 2, kLargePistonFactor = 3;
constexpr float kPadTravel = 20, kLargePadTravel = 22.9f; ///< in the world

// Heights of a piston in its father's space. Its joint reaches a little further.
constexpr float kPistonTop = 0, kPistonNearTop = -0.2f, kPistonBottom = -3.1f, kPistonTravel = -3.2f;
constexpr float kBottomWaitFactor = 3;

constexpr float kAudibleSpin = 1, kPitchAtRest = 0.5f, kPitchPerSpin = 0.1f;

bool AreMechanismsDriven() { return GameState::AreThingsLive() && !GameState::IsReplayShown(); }

} // namespace

void JointedPart::Update() {
    const float scale = GetTransform().GetParent()->GetParent()->GetLocalScale().x;
    if (std::exchange(m_FittedScale, scale) != scale) FitJoint();
}

void JointedPart::FitJoint() { GetComponent<Joint>()->Create(); }

/// A joint's limit counts both ways from where the joint was made.
void JointedPart::FitSlide(float travel) {
    const Ref<ConfigurableJoint> joint = GetComponent<ConfigurableJoint>();
    SoftJointLimit limit = joint->GetLinearLimit();
    limit.limit = Mathf::Abs(travel) / 2 * m_FittedScale;
    joint->SetLinearLimit(limit);

    const Vector3 start = GetTransform().GetLocalPosition();
    GetTransform().SetLocalPosition(start + Vector3::kUp * (travel / 2));
    joint->Create();
    GetTransform().SetLocalPosition(start);
}

bool JointedPart::IsLarge() const { return m_FittedScale > kLargeThingThreshold; }

TriggeredPart::Phase TriggeredPart::Step() {
    if (!AreMechanismsDriven()) m_StartTime.reset();
    const bool wasPushing = std::exchange(m_IsPushing, false);
    if (!m_StartTime) return Phase::Idle;
    if (!HasPassed(Delay, *m_StartTime)) return Phase::Waiting;
    if (HasPassed(Delay + Duration, *m_StartTime)) {
        m_StartTime.reset();
        return Phase::PushEnds;
    }
    m_IsPushing = true;
    return wasPushing ? Phase::Pushing : Phase::PushBegins;
}

float TriggeredPart::GetHeightOver(const Collision& collision) const {
    return GetTransform().InverseTransformPoint(collision.GetTransform().GetPosition()).y -
           GetTransform().GetLocalPosition().y;
}

void TriggeredPart::SetOff(const Collision& collision) {
    const int layer = collision.GetGameObject().GetLayer();
    if (layer == Layers::kDebris || layer == Layers::kGround || layer == Layers::kHazards) return;
    if (!m_StartTime && AreMechanismsDriven()) m_StartTime = Time::GetTime();
}

// The flap

void ScaledJointAnchor::OnCollisionEnter(Collision& collision) {
    if (GetHeightOver(collision) < 0) SetOff(collision);
}

void ScaledJointAnchor::FixedUpdate() {
    const Phase phase = Step();
    if (phase == Phase::PushBegins) PlaySound(*this, Clip);
    if (phase == Phase::PushBegins || phase == Phase::Pushing)
        GetComponent<Rigidbody>()->AddTorque(Vector3::kForward * (-Torque * (IsLarge() ? kLargePushFactor : 1)));
}

// The pad

void LinearLimitJointForce::FitJoint() {
    FitSlide((IsLarge() ? kLargePadTravel : kPadTravel) / GetTransform().GetParent()->GetLossyScale().y);
}

void LinearLimitJointForce::OnCollisionEnter(Collision& collision) {
    if (GetHeightOver(collision) > 0) SetOff(collision);
}

/// Along its own axis, so that a turned pad throws as hard as a level one.
void LinearLimitJointForce::FixedUpdate() {
    const Phase phase = Step();
    if (!AreMechanismsDriven()) return;
    if (phase == Phase::PushBegins) PlaySound(*this, StartClip);
    if (phase == Phase::PushEnds) PlaySound(*this, EndClip);
    const bool isPushing = phase == Phase::PushBegins || phase == Phase::Pushing;
    const float force = Force * (IsLarge() ? kLargePushFactor : 1);
    GetComponent<Rigidbody>()->AddRelativeForce(Vector3::kUp * (isPushing ? force : -force));
}

// The piston

void LinearLimitJointSound::Start() {
    if (!ImpactClip) ImpactClip = LevelBuilder::Get()->GetCurrentAudioItem();
}

void LinearLimitJointSound::FitJoint() { FitSlide(kPistonTravel); }

void LinearLimitJointSound::FixedUpdate() {
    if (!AreMechanismsDriven()) {
        m_GoesDown = false;
        m_PauseStart.reset();
    } else if (!m_PauseStart) {
        Move();
    } else if (HasPassed(WaitTime * (m_GoesDown ? 1 : kBottomWaitFactor), *m_PauseStart)) {
        m_PauseStart.reset();
        if (!m_GoesDown) PlaySound(*this, RiseClip);
    }
}

void LinearLimitJointSound::Move() {
    const float height = GetTransform().GetLocalPosition().y;
    if (m_GoesDown && height <= kPistonBottom) return StopAt(kPistonBottom);
    if (!m_GoesDown && height >= kPistonNearTop) return StopAt(kPistonTop);
    const float force = (m_GoesDown ? -DownForce : UpForce) * (IsLarge() ? kLargePistonFactor : 1);
    GetComponent<Rigidbody>()->AddRelativeForce(Vector3::kUp * force);
}

void LinearLimitJointSound::StopAt(float height) {
    const Vector3 position = GetTransform().GetLocalPosition();
    GetTransform().SetLocalPosition({position.x, height, position.z});
    GetComponent<Rigidbody>()->SetVelocity({});
    TurnAround();
}

void LinearLimitJointSound::TurnAround() {
    if (m_GoesDown)
        PlaySound(*this, ImpactClip);
    else
        GetComponent<AudioSource>()->Stop(); // it is up before its rise has been heard out
    m_PauseStart = Time::GetTime();
    m_GoesDown = !m_GoesDown;
}

void LinearLimitJointSound::OnCollisionEnter(Collision&) {
    if (m_GoesDown && AreMechanismsDriven()) TurnAround();
}

// The spinning part

void JointedPartSound::Update() {
    JointedPart::Update();
    const float spin = GetComponent<Rigidbody>()->GetAngularVelocity().Length();
    KeepLoopPlaying(*this, spin >= kAudibleSpin, kPitchAtRest + kPitchPerSpin * spin);
}

IMPLEMENT_SCRIPT(JointedPart)
IMPLEMENT_SCRIPT(ScaledJointAnchor)
IMPLEMENT_SCRIPT(LinearLimitJointForce)
IMPLEMENT_SCRIPT(LinearLimitJointSound)
IMPLEMENT_SCRIPT(JointedPartSound)
