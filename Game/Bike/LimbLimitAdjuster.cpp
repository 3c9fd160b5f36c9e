#include "Game/Bike/LimbLimitAdjuster.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr int kLevelsBelowBike = 5;
constexpr float kBackwardSpin = 1.125f, kLeastSpeed = 5;
constexpr float kOpenLimit = 60, kClosingSpeed = 50; ///< degrees, and degrees a second

void LimbLimitAdjuster::Start() {
    m_Joint = GetComponent<CharacterJoint>();
    m_Body = GetComponent<Rigidbody>();
    Ref<Transform> bike = GetTransform();
    for (int level = 0; level < kLevelsBelowBike; ++level) bike = bike->GetParent();
    m_Bike = GetComponent<Rigidbody>(bike);
    m_Wheel = GetComponent<Rigidbody>(bike->Find(GameTexts::kFrontWheel));
}

void LimbLimitAdjuster::FixedUpdate() {
    if (GameState::Crashed || !GameState::IsRideLive() || !m_Joint || !m_Bike || !m_Wheel) return;
    SoftJointLimit swing = m_Joint->GetSwing2Limit();
    if (m_Wheel->GetAngularVelocity().z > kBackwardSpin && m_Bike->GetVelocity().Length() > kLeastSpeed) {
        swing.limit = kOpenLimit;
        m_Body->AddTorque(GetTransform().GetUp() * (Time::GetDeltaTime() * KickTorque));
    } else {
        swing.limit = Mathf::Max(swing.limit - Time::GetDeltaTime() * kClosingSpeed, 0);
    }
    if (swing.limit != m_Joint->GetSwing2Limit().limit) m_Joint->SetSwing2Limit(swing);
}

IMPLEMENT_SCRIPT(LimbLimitAdjuster)
