// How bike and rider lean: each of their bodies turns by its own share of the torque. After a crash, when nothing leans
// any more, they go to the default layer and so collide with each other.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

class LeanBody : public Script {
public:
    float LeanTorque = 0; ///< for one fixed step of each frame
    SCRIPT_FIELDS(LeanTorque)

    void Start();
    void Update();

protected:
    Ref<Rigidbody> m_Body;
    Ref<Transform> m_Extremity; ///< the hand or foot that changes its layer too
};

/// The same, on the rider's chest. That is so light that the usual limit of a body's spin would cut off a part of each
/// push, and more of it on a slow machine, whose pushes are fewer and harder.
class LeanBodyVariant : public LeanBody {
public:
    void Start();
};

/// On a lower arm or leg, with its hand or foot.
class LeanChild : public LeanBody {
public:
    void Start();
};

/// In a ride it also gives the hand or foot a PartPoseAnimator.
class PartSetup : public LeanChild {
public:
    void Start();
};

/// Steadies an object and its descendants: each second frame puts them back as they were in the one before.
class PartPoseAnimator : public Script {
public:
    void Init();
    void Update();

private:
    struct Pose {
        Ref<Transform> part;
        Vector3 position = {};
        Quaternion rotation = {};
    };

    std::vector<Pose> m_Poses;
    bool m_Captures = true;
};
