#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// Turns a part of the rider about its up axis while the bike rolls backwards: on his head, it makes him look where he
/// is going.
class LimbLimitAdjuster : public Script {
public:
    float KickTorque = 2500;
    SCRIPT_FIELDS(KickTorque)

    void Start();
    void FixedUpdate();

private:
    Ref<CharacterJoint> m_Joint;
    Ref<Rigidbody> m_Body, m_Bike, m_Wheel;
};
