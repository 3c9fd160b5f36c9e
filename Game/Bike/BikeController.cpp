#include "Game/Bike/BikeController.h"

#include "Game/Bike/CollisionClassifier.h"
#include "Game/Bike/EffectTrigger.h"
#include "Game/Bike/FrameWeight.h"
#include "Game/Bike/RiderRagdoll.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Support/GroundHeight.h"
#include "Game/Support/RideScene.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Particles/ParticleEmitter.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kDriveTorque = 100'000; ///< for one fixed step of each frame
constexpr float kMaxWheelSpin = 10;
constexpr float kMaxBodySpin = 0.8f, kSpinDamping = 0.9f;
constexpr Vector3 kCrashedMassCentre = {-10, 40, 0};
constexpr float kCrashImpulse = 2000;
constexpr float kLostDepth = 60; ///< below the ground's lowest point: a whole bike

// Fireworks go off in a ring behind the place where the bike is about to be, and above the ground.
constexpr float kEffectLeadTime = 5, kEffectDepth = 150;
constexpr int kMinEffectRadius = 100, kMaxEffectRadius = 199;
constexpr int kMinEffectDelay = 1, kMaxEffectDelay = 6;
constexpr float kLeastEffectHeight = 120;

float FindLowestGround() {
    if (GameState::GroundPoints.empty()) return -GameState::GroundExtent;
    return std::ranges::min(GameState::GroundPoints, {}, &Vector3::y).y;
}

} // namespace

void BikeController::Start() {
    SphereTyreFlat = CapsuleTyreFlat = false;
    Share({});
    m_LostBelow = FindLowestGround() - kLostDepth;

    m_Body = GetComponent<Rigidbody>();
    m_AllBodies = GetComponentsInChildren<Rigidbody>(*this);
    m_Rider = GetComponent<RiderRagdoll>(GetTransform(RiderBody).GetParent());
    m_TorqueAxis = -GetTransform().GetForward();
    RiderBody->SetCenterOfMass(RiderMassCentre->GetLocalPosition());
    m_Body->SetCenterOfMass(BikeMassCentre->GetLocalPosition());
    DriveWheel->SetMaxAngularVelocity(kMaxWheelSpin);
    OtherWheel->SetMaxAngularVelocity(kMaxWheelSpin);

    m_EngineAudio = GetComponent<AudioSource>();
    m_EngineAudio->SetVolume(GameState::SoundVolume);
    m_EngineAudio->SetVelocityUpdateMode(AudioVelocityUpdateMode::Dynamic);
}

void BikeController::Update() {
    const BikeControls controls = s_Controls.Read();
    LimitSpin();
    Hold(!GameState::IsRideLive() && !GameState::Crashed);
    if (GameState::Crashed) return m_Body->SetCenterOfMass(kCrashedMassCentre);
    if (!GameState::IsRideLive()) return;
    // Behind the flag the rider pulls up by himself: what was held last would throw him, or carry him off the land.
    Share(GameState::Finished ? BikeControls{.brake = 1} : controls);
    Drive();
    if (m_Body->GetPosition().y < m_LostBelow) m_Rider->CrashRequested = true;
}

/// All of it, so that each ride begins alike: the camera's flight takes longer or shorter, and the rider would settle
/// into his saddle meanwhile.
void BikeController::Hold(bool isHeld) const {
    for (const Ref<Rigidbody>& body : m_AllBodies) body->SetIsKinematic(isHeld);
}

void BikeController::Share(const BikeControls& controls) {
    InputA = controls.throttle;
    InputB = controls.lean;
    InputC = controls.brake;
    InputActive = controls.zoomOut;
}

void BikeController::LimitSpin() {
    Vector3 spin = m_Body->GetAngularVelocity();
    if (spin.Length() <= kMaxBodySpin) return;
    while (spin.Length() > kMaxBodySpin) spin *= kSpinDamping;
    m_Body->SetAngularVelocity(spin);
}

void BikeController::Drive() {
    if (!IsBraking()) return DriveWheel->AddTorque(m_TorqueAxis * (GetThrottle() * kDriveTorque * GetFrameWeight()));
    DriveWheel->SetAngularVelocity(Vector3::kZero);
    OtherWheel->SetAngularVelocity(Vector3::kZero);
}

void BikeController::FixedUpdate() {
    if (EngineEmitter) EngineEmitter->SetEmit(false);
    if (!GameState::IsRideLive() || GameState::Finished) return m_EngineAudio->Stop();
    PlayEngine();
    if (m_Turns.Step(GetTransform().GetEulerAngles().z, m_Body->GetAngularVelocity().z, IsInTheAir()) &&
        IsRideSceneLoaded())
        Celebrate();
}

void BikeController::PlayEngine() {
    const float wheelSpin = DriveWheel->GetAngularVelocity().z; // below 0 when it rolls forwards
    const bool isAccelerating =
        GetThrottle() != 0 && !IsBraking() && Mathf::Sign(GetThrottle()) != Mathf::Sign(wheelSpin);
    m_EngineSound.Step(*m_EngineAudio, {RevUpClip, RevLoopClip, RevDownClip}, isAccelerating, Mathf::Abs(wheelSpin));
}

void BikeController::Celebrate() const {
    Vector3 centre = m_Body->GetPosition() + m_Body->GetVelocity() * kEffectLeadTime + Vector3::kForward * kEffectDepth;
    centre.y = Mathf::Max(centre.y, FindGroundHeight(centre.x).value_or(centre.y) + kLeastEffectHeight);
    for (int i = 0; i < LoopEffectCount; ++i) {
        const Ref<Transform>& prefab = LoopEffectPrefabs[Random::Range(0, LoopEffectPrefabs.GetLength())];
        const auto delay = static_cast<float>(Random::Range(kMinEffectDelay, kMaxEffectDelay + 1));
        const Vector3 direction = ToVector3(Random::GetPointInUnitCircle());
        const auto radius = static_cast<float>(Random::Range(kMinEffectRadius, kMaxEffectRadius + 1));
        GetComponent<EffectTrigger>(Instantiate(prefab, centre + direction * radius, {}))->Delay = delay;
    }
}

void BikeController::OnCollisionEnter(Collision& collision) {
    if (CollisionClassifier::IsHarmless(collision) || std::exchange(m_Rider->CrashRequested, true)) return;
    RiderBody->AddForce((GetTransform().GetUp() + GetTransform().GetRight()) * kCrashImpulse, ForceMode::Impulse);
}

IMPLEMENT_SCRIPT(BikeController)
