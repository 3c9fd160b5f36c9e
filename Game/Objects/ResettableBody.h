#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// A piece of a thing that moves by itself: it is let go when the ride is live, and put back when that is over.
class ResettableBody : public Script {
public:
    void Start();
    void Update();

private:
    Vector3 m_StartLocalPosition;
    Quaternion m_StartLocalRotation;
    bool m_IsHeld = true;
};
