#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Animation/Animation.h"

/// On the rider's root, a child of the bike. The rider is eleven bodies with stiff joints, which the bike holds by
/// hands, feet and seat. Once a crash is asked for he lets go, a wreck takes the bike's place, and his joints go limp.
class RiderRagdoll : public Script {
public:
    Ref<Transform> StraightenPartA, StraightenPartB; ///< the feet, which leave the pegs
    Ref<GameObject> WreckPrefab;
    Ref<CharacterJoint> BodyJoint1, BodyJoint2;  ///< waist and neck
    Ref<CharacterJoint> BodyJoint3, BodyJoint4;  ///< the left shoulder and elbow
    Ref<CharacterJoint> BodyJoint5, BodyJoint6;  ///< the right ones
    Ref<CharacterJoint> BodyJoint7, BodyJoint8;  ///< hips
    Ref<CharacterJoint> BodyJoint9, BodyJoint10; ///< knees
    float PoseSpeed = 1;                         ///< how fast the riding pose gives way in a crash
    SCRIPT_FIELDS(StraightenPartA, StraightenPartB, WreckPrefab, BodyJoint1, BodyJoint2, BodyJoint3, BodyJoint4,
                  BodyJoint5, BodyJoint6, BodyJoint7, BodyJoint8, BodyJoint9, BodyJoint10, PoseSpeed)

    // Set by others, and never cleared.
    bool CrashRequested = false;
    bool SilentCrash = false; ///< the rider was hit, not the bike: its wreck appears without a bang
    bool BailOut = false;     ///< he jumps off

    void Start();
    void Update();

private:
    void BeginCrash();
    Coroutine DetachFromBike();
    void JumpOff() const;
    void LeaveSaddle() const;
    void ReplaceBikeByWreck() const;
    Coroutine RelaxJoints();

    Ref<Rigidbody> m_Bike;
    AnimationStateRef m_Pose;
    bool m_HasCrashBegun = false;
};
