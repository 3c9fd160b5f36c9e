#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// A trigger that throws the bodies that come into it in an arc to a target.
class Launcher : public Script {
public:
    Vector3 Target;
    float Apex = 400;   ///< the arc's greatest height, above both ends
    float Reach = 110;  ///< the parts of a ragdoll that are this near fly along: a foot alone would not lift them
    Ref<Transform> Pad; ///< jumps up with each throw
    float PadJump = 25;
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    void OnTriggerEnter(Collider& other);
    void Update();

private:
    float m_PadHeight = 0;
};
