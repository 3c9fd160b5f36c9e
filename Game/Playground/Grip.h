#pragma once

#include "Game/Playground/Ragdoll.h"
#include "Game/Playground/Strut.h"
#include "NuvakEngine/Physics.h"

/// One finger's hold on a body: a kinematic body that follows the finger, with a joint whose drives are a rubber band.
/// It ends with the touch, and what it held flies on.
class Grip : public Script {
public:
    Ref<Strut> Band;
    float GreatestThrow = 110; ///< the speed that a body keeps at most, so that it comes back soon
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    /// Where a finger points at the plane z = 0.
    static Vector3 GetPointUnder(const Touch& touch);

    /// At the place where the grip stands.
    void Hold(Rigidbody& body, int fingerID);

    void Update();
    void FixedUpdate();

private:
    void LetGo();

    int m_FingerID = 0;
    Ref<Rigidbody> m_Held;
    Ref<Ragdoll> m_Ragdoll; // that the body is a part of
    Vector3 m_Goal;
    float m_Speed = 0;
};
