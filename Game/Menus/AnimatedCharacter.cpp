#include "Game/Menus/AnimatedCharacter.h"

#include "Game/GameState.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr std::string_view kIdleAnimName = "Flap", kActionAnimName = "Glide";
constexpr float kLowest = 0.75f * GameState::kSkyHeight, kHighest = GameState::kSkyHeight;
constexpr float kWobble = 0.1f;  ///< of a turn's axis
constexpr float kMostSlant = 20; ///< degrees
constexpr float kStraightEnough = 15;
constexpr float kActionSpeed = 2;
constexpr float kActionEnds = 0.1f; ///< the share at either end of the action that isn't waited for

bool IsTooSlanted(float degrees) { return degrees > kMostSlant && degrees < 360 - kMostSlant; }

} // namespace

void AnimatedCharacter::Start() {
    m_MoveRoot = GetTransform().GetParent();
    m_Home = m_MoveRoot->GetPosition();
    const Ref<Animation> animation = GetComponent<Animation>();
    animation->SetWrapMode(WrapMode::Loop);
    animation->Stop();
    MakePlan();
    BeginIdle();
}

void AnimatedCharacter::Update() {
    if (m_LeftOfPlan >= 0)
        FollowPlan();
    else
        MakePlan();
    KeepHeight();
    Animate();
}

void AnimatedCharacter::KeepHeight() {
    const Vector3 position = m_MoveRoot->GetPosition();
    const float way = MoveSpeed * Time::GetDeltaTime();
    if (position.y < kLowest) m_MoveRoot->SetPosition(position + Vector3::kUp * way);
    if (position.y > kHighest) m_MoveRoot->SetPosition(position - Vector3::kUp * way);
}

void AnimatedCharacter::MakePlan() {
    m_Mode = Random::Range(0, ModeCount);
    m_LeftOfPlan = m_Mode == kTurning ? Random::Range(20, 360) : Random::Range(300.0f, 600.0f);
    m_TurnAxis = {Random::Range(-kWobble, kWobble), Random::GetValue() < 0.5f ? -1.0f : 1.0f,
                  Random::Range(-kWobble, kWobble)};
    const Vector3 home = m_Home - m_MoveRoot->GetPosition();
    if (home.Length() > Territory) PlanWayHome(home);
}

void AnimatedCharacter::PlanWayHome(const Vector3& home) {
    const Vector3 ahead = m_MoveRoot->GetForward();
    const float turn =
        std::remainder(RadiansToDegrees(Mathf::Atan2(home.x, home.z) - Mathf::Atan2(ahead.x, ahead.z)), 360.0f);
    m_Mode = Mathf::Abs(turn) > kStraightEnough ? kTurning : kStraight;
    m_LeftOfPlan = m_Mode == kTurning ? Mathf::Abs(turn) : home.Length() - Territory;
    m_TurnAxis.y = Mathf::Sign(turn);
}

void AnimatedCharacter::FollowPlan() {
    const float way = MoveSpeed * Time::GetDeltaTime(), degrees = TurnSpeed * Time::GetDeltaTime();
    if (m_Mode == kTurning) Turn(degrees);
    m_LeftOfPlan -= m_Mode == kTurning ? degrees : way;
    m_MoveRoot->SetPosition(m_MoveRoot->GetPosition() + m_MoveRoot->GetForward() * way);
}

void AnimatedCharacter::Turn(float degrees) {
    const Vector3 angles = m_MoveRoot->GetEulerAngles();
    if (IsTooSlanted(angles.x)) m_TurnAxis.x = -m_TurnAxis.x;
    if (IsTooSlanted(angles.z)) m_TurnAxis.z = -m_TurnAxis.z;
    m_MoveRoot->Rotate(m_TurnAxis * degrees);
}

void AnimatedCharacter::Animate() {
    if (Time::GetTime() <= m_IdleEnd) return;
    const AnimationStateRef action = GetComponent<Animation>()->GetState(kActionAnimName);
    const float progress = action->GetTime() / action->GetLength();
    if (m_Phase == Phase::Idle)
        BeginAction(Phase::ActionForwards, kActionSpeed);
    else if (m_Phase == Phase::ActionForwards && progress >= 1 - kActionEnds)
        BeginAction(Phase::ActionBackwards, -kActionSpeed);
    else if (m_Phase == Phase::ActionBackwards && progress <= kActionEnds)
        BeginIdle();
}

void AnimatedCharacter::BeginIdle() {
    m_Phase = Phase::Idle;
    m_IdleEnd = Time::GetTime() + Random::Range(60.0f, 180.0f);
    GetComponent<Animation>()->CrossFade(kIdleAnimName);
}

void AnimatedCharacter::BeginAction(Phase phase, float speed) {
    m_Phase = phase;
    const Ref<Animation> animation = GetComponent<Animation>();
    animation->GetState(kActionAnimName)->SetSpeed(speed);
    animation->CrossFade(kActionAnimName);
}

IMPLEMENT_SCRIPT(AnimatedCharacter)
