#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// A bird. It moves its father through the sky, now straight and now in a curve, and every so often plays its action
/// forwards and back.
class AnimatedCharacter : public Script {
public:
    float MoveSpeed = 0;    ///< forwards, and upwards while it is too low
    float TurnSpeed = 0;    ///< degrees in a game second
    int ModeCount = 2;      ///< with 1 it never turns
    float Territory = 1000; ///< how far from where it began it turns back
    SCRIPT_FIELDS(MoveSpeed, TurnSpeed, ModeCount, Territory)

    void Start();
    void Update();

private:
    enum Mode { kStraight, kTurning };
    enum class Phase { Idle, ActionForwards, ActionBackwards };

    void MakePlan();
    void PlanWayHome(const Vector3& home);
    void FollowPlan();
    void Turn(float degrees);
    void KeepHeight();
    void Animate();
    void BeginIdle();
    void BeginAction(Phase phase, float speed);

    Ref<Transform> m_MoveRoot;
    Vector3 m_Home;
    int m_Mode = kStraight;
    float m_LeftOfPlan = 0; ///< the way, or the degrees
    Vector3 m_TurnAxis;
    Phase m_Phase = Phase::Idle;
    float m_IdleEnd = 0;
};
