#include "Game/Bike/Wheels.h"

#include "Game/Bike/BikeController.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Levels/LevelBuilder.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Particles/ParticleEmitter.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/ConsoleTrace.h"

namespace {

constexpr int kDustlessTheme = 2;
constexpr float kDustGrey = 0.2f, kDustGreyPerTheme = 0.3f;
constexpr float kDustSpin = 4, kDustThrottle = 0.6f, kDustSpeedPerSpin = 5;
constexpr float kAudibleSpin = 2;

/// Only a flat tyre needs to know.
void NoteSlope(const Collision& collision, Quaternion& slope) {
    if ((BikeController::SphereTyreFlat || BikeController::CapsuleTyreFlat) && collision.GetContactCount() > 0)
        slope = FromToRotationQuaternionSafe(Vector3::kUp, collision.GetContact(0).normal);
}

} // namespace

void SurfaceAligner::OnCollisionEnter(Collision&) { BikeController::IsFrontUp = ++m_Touches == 0; }
void SurfaceAligner::OnCollisionStay(Collision& collision) { NoteSlope(collision, BikeController::AlignerNormal); }
void SurfaceAligner::OnCollisionExit(Collision&) { BikeController::IsFrontUp = --m_Touches == 0; }

void WheelEffects::Start() {
    m_Body = GetComponent<Rigidbody>();
    m_Audio = GetComponent<AudioSource>();
    m_Audio->SetVolume(GameState::SoundVolume);
    DustEmitter->SetEmit(false);

    const int theme = LevelBuilder::Get()->GetCurrentIndex();
    m_IsGroundDusty = theme != kDustlessTheme;
    const float grey = kDustGrey + kDustGreyPerTheme * static_cast<float>(theme);
    m_DustMaterial = GetComponent<Renderer>(DustEmitter)->GetMaterial();
    m_DustMaterial->SetColor(GameTexts::kDustColour, {grey, grey, grey, 1});
}

void WheelEffects::Update() {
    const bool isFlat = BikeController::CapsuleTyreFlat;
    const bool isOnGround = m_IsGroundDusty && (isFlat ? m_Touches : m_GroundTouches) > 0;
    const float spin = isOnGround ? m_Body->GetAngularVelocity().z : 0;
    RaiseDust(spin);

    if (isFlat && m_Audio->GetClip() != FlatClip)
        ConsoleTrace("Flat tyre: %s\n", std::string(FlatClip->GetName()).c_str());
    m_Audio->SetClip(isFlat ? FlatClip : RollClip);
    if (Mathf::Abs(spin) <= kAudibleSpin)
        m_Audio->Stop();
    else if (!m_Audio->GetIsPlaying())
        m_Audio->Play();
}

void WheelEffects::RaiseDust(float spin) {
    DustEmitter->SetEmit(Mathf::Abs(spin) > kDustSpin && Mathf::Abs(BikeController::GetThrottle()) > kDustThrottle);
    Vector3 velocity = DustEmitter->GetLocalVelocity();
    velocity.x = Mathf::Clamp(spin * kDustSpeedPerSpin, -MaxDustSpeed, MaxDustSpeed);
    DustEmitter->SetLocalVelocity(velocity);
}

void WheelEffects::OnCollisionEnter(Collision& collision) { CountTouch(collision, 1); }
void WheelEffects::OnCollisionStay(Collision& collision) { NoteSlope(collision, BikeController::WheelNormal); }
void WheelEffects::OnCollisionExit(Collision& collision) { CountTouch(collision, -1); }

void WheelEffects::CountTouch(const Collision& collision, int change) {
    m_Touches += change;
    if (collision.GetGameObject().GetLayer() == Layers::kGround) m_GroundTouches += change;
    BikeController::IsRearUp = m_Touches == 0;
}

void RotatingPart::Start() { m_IsRear = GameTexts::HasMark(GetName(), GameTexts::kRearMark); }

void RotatingPart::Update() {
    if (!GameState::IsRideLive()) return;
    const bool isShown = m_IsRear ? BikeController::CapsuleTyreFlat && !BikeController::IsRearUp
                                  : BikeController::SphereTyreFlat && !BikeController::IsFrontUp;
    GetComponent<Renderer>()->SetEnabled(isShown);
    if (!isShown) return;

    Transform& transform = GetTransform();
    transform.SetLocalPosition(Vector3::kZero);
    transform.SetRotation(m_IsRear ? BikeController::WheelNormal : BikeController::AlignerNormal);
    const float roll = transform.GetLocalEulerAngles().z;
    transform.SetLocalEulerAngles({m_IsRear ? roll : -roll, 90, 0});
}

IMPLEMENT_SCRIPT(SurfaceAligner)
IMPLEMENT_SCRIPT(WheelEffects)
IMPLEMENT_SCRIPT(RotatingPart)
