#include "Game/Bike/RiderRagdoll.h"

#include "Game/Bike/ImpactSoundPlayer.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Support/Activation.h"
#include "Runtime/Scripting/ImplementScript.h"

#include <optional>

namespace {

constexpr float kJumpImpulse = 1250, kJumpImpulsePerSpeed = 10;
constexpr float kHeadShareOfJump = 0.2f; ///< all of it would tear the neck
constexpr float kThrowSpeed = 32, kForwardShareOfThrow = 0.15f;
constexpr float kFallenPose = 0.8f; ///< a share of the clip
constexpr float kAudibleWheelSpin = 5;

/// How far a joint gives once the rider has fallen, in degrees.
struct LooseJoint {
    Ref<CharacterJoint> RiderRagdoll::*joint;
    float lowTwist, highTwist, swing1;
    std::optional<SoftJointLimit> swing2 = {};
    bool isArm = false; ///< its limits count from the pose that it has then
};

constexpr SoftJointLimit kShut = {};
constexpr LooseJoint kLooseJoints[] = {
    {&RiderRagdoll::BodyJoint1, -40, 25, 25, SoftJointLimit{.spring = 10, .damper = 100}},
    {&RiderRagdoll::BodyJoint2, -20, 20, 10},
    {&RiderRagdoll::BodyJoint3, -70, 10, 50, kShut, true},
    {&RiderRagdoll::BodyJoint5, -70, 10, 50, kShut, true},
    {&RiderRagdoll::BodyJoint4, -90, 0, 0, kShut, true},
    {&RiderRagdoll::BodyJoint6, 0, 90, 0, kShut, true},
    {&RiderRagdoll::BodyJoint7, -20, 40, 30},
    {&RiderRagdoll::BodyJoint8, -20, 40, 30},
    {&RiderRagdoll::BodyJoint9, -80, 0, 0},
    {&RiderRagdoll::BodyJoint10, -80, 0, 0},
};

SoftJointLimit MovedTo(float degrees, SoftJointLimit limit) {
    limit.limit = degrees;
    return limit;
}

void Loosen(CharacterJoint& joint, const LooseJoint& loose) {
    if (loose.isArm) {
        joint.SetAxis(Vector3::kUp);
        joint.SetSwingAxis(Vector3::kForward);
    }
    joint.SetLowTwistLimit(MovedTo(loose.lowTwist, joint.GetLowTwistLimit()));
    joint.SetHighTwistLimit(MovedTo(loose.highTwist, joint.GetHighTwistLimit()));
    joint.SetSwing1Limit(MovedTo(loose.swing1, joint.GetSwing1Limit()));
    if (loose.swing2) joint.SetSwing2Limit(*loose.swing2);
}

/// While he rides, the rider reaches into his bike.
void LetRiderTouchBike(bool touch) {
    for (const int layer : {Layers::kDefault, Layers::kBike})
        Physics::IgnoreLayerCollision(layer, Layers::kRider, !touch);
}

bool HoldsHandOrFoot(const Joint& joint) {
    const Ref<Rigidbody> held = joint.GetConnectedBody();
    return held && (GameTexts::HasMark(held->GetName(), GameTexts::kArmMark) ||
                    GameTexts::HasMark(held->GetName(), GameTexts::kLegMark));
}

} // namespace

void RiderRagdoll::Start() {
    m_Bike = GetComponent<Rigidbody>(GetTransform().GetParent());
    LetRiderTouchBike(false);

    const Ref<Animation> animation = GetComponent<Animation>();
    animation->SetWrapMode(WrapMode::Once);
    m_Pose = animation->GetState(GameTexts::kRidingPoses[GameState::SelectedBike]);
    m_Pose->SetSpeed(0);
    animation->CrossFade(m_Pose->GetName());
}

void RiderRagdoll::Update() {
    if (Input::GetKeyDown(kKeyEscape)) CrashRequested = BailOut = true;
    if (!CrashRequested) return;
    GameState::Crashed = true;
    if (m_Pose->GetTime() < kFallenPose * m_Pose->GetLength())
        m_Pose->SetTime(m_Pose->GetTime() + Time::GetDeltaTime() * PoseSpeed);
    if (!std::exchange(m_HasCrashBegun, true)) BeginCrash();
}

void RiderRagdoll::BeginCrash() {
    LetRiderTouchBike(true);
    m_Bike->SetConstraints(kFreezePositionZ);
    GetTransform().SetParent(nullptr);
    StraightenPartA->SetLocalRotation({});
    StraightenPartB->SetLocalRotation({});
    StartCoroutine(DetachFromBike());
    StartCoroutine(RelaxJoints());
}

Coroutine RiderRagdoll::DetachFromBike() {
    for (const Ref<ConfigurableJoint>& joint : GetComponents<ConfigurableJoint>(m_Bike)) {
        if (!HoldsHandOrFoot(*joint)) continue;
        joint->SetBreakForce(0);
        joint->SetBreakTorque(0);
    }
    co_yield nullptr;
    if (BailOut)
        JumpOff();
    else
        LeaveSaddle();
    ReplaceBikeByWreck();
}

/// Head first, up and back.
void RiderRagdoll::JumpOff() const {
    const Vector3 velocity = m_Bike->GetVelocity();
    const float impulse = kJumpImpulse + (velocity.x > 0 ? kJumpImpulsePerSpeed * velocity.Length() : 0);
    const Transform& bike = GetTransform(m_Bike);
    const Vector3 push = (bike.GetUp() - bike.GetRight()) * impulse;
    GetComponent<Rigidbody>(BodyJoint2)->AddForce(push * kHeadShareOfJump, ForceMode::Impulse);

    const ScriptArray<Ref<Rigidbody>> parts = GetComponentsInChildren<Rigidbody>(this);
    float mass = 0;
    for (const Ref<Rigidbody>& part : parts) mass += part->GetMass();
    for (const Ref<Rigidbody>& part : parts)
        part->AddForce(push * ((1 - kHeadShareOfJump) / mass), ForceMode::VelocityChange);
}

/// Over the bars. Limp as he is, he would otherwise stay astride the wreck and seem to ride on.
void RiderRagdoll::LeaveSaddle() const {
    const Vector3 push = {m_Bike->GetVelocity().x * kForwardShareOfThrow, kThrowSpeed, 0};
    for (const Ref<Rigidbody>& part : GetComponentsInChildren<Rigidbody>(this))
        part->AddForce(push, ForceMode::VelocityChange);
}

void RiderRagdoll::ReplaceBikeByWreck() const {
    Transform& bike = GetTransform(m_Bike);
    const Ref<Rigidbody> wreck =
        GetComponent<Rigidbody>(Instantiate(WreckPrefab, m_Bike->GetPosition(), m_Bike->GetRotation()));
    wreck->SetVelocity(m_Bike->GetVelocity());
    wreck->SetAngularVelocity(m_Bike->GetAngularVelocity());

    const Ref<ImpactSoundPlayer> sounds = GetComponent<ImpactSoundPlayer>(wreck);
    if (!BailOut && !SilentCrash) sounds->PlaySoundA();
    if (GetComponent<Rigidbody>(bike.Find(GameTexts::kRearWheel))->GetAngularVelocity().Length() > kAudibleWheelSpin)
        sounds->PlaySoundB();

    if (GameState::Finished)
        SetAllActive(GetGameObject(m_Bike), false); // the replay needs it
    else
        Destroy(GetGameObject(m_Bike));
}

/// One joint a frame: he goes limp from the waist outwards.
Coroutine RiderRagdoll::RelaxJoints() {
    GetComponent<Rigidbody>(BodyJoint1)->SetUseGravity(true); // its weight would have made him slump in the saddle
    for (const LooseJoint& loose : kLooseJoints) {
        Loosen(*(this->*loose.joint), loose);
        co_yield nullptr;
    }
}

IMPLEMENT_SCRIPT(RiderRagdoll)
