#include "Game/Menus/AnimatedCharacter.h"

#include "Game/GameState.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr std::string_view kIdleAnimName = "Flap", kActionAnimName = "Glide";
constexpr float kLowest = 0.75f * GameState::SceneryValueB;
constexpr float kWobble = 0.1f;  ///< of a turn's axis
constexpr float kMostSlant = 20; ///< degrees
constexpr float kActionSpeed = 2;
constexpr float kActionEnds = 0.1f; ///< the share at either end of the action that isn't waited for

bool IsTooSlanted(float degrees) { return degrees > kMostSlant && degrees < 360 - kMostSlant; }

} // namespace

void AnimatedCharacter::Start() {
    m_MoveRoot = GetTransform().GetParent();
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
    const Vector3 position = m_MoveRoot->GetPosition();
    if (position.y < kLowest) m_MoveRoot->SetPosition(position + Vector3::kUp * MoveSpeed * Time::GetDeltaTime());
    Animate();
}

void AnimatedCharacter::MakePlan() {
    m_Mode = Random::Range(0, ModeCount);
    m_LeftOfPlan = m_Mode == kTurning ? Random::Range(20, 360) : Random::Range(300.0f, 600.0f);
    m_TurnAxis = {Random::Range(-kWobble, kWobble), Random::GetValue() < 0.5f ? -1.0f : 1.0f,
                  Random::Range(-kWobble, kWobble)};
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
