// The moving parts of mechanisms. Each is a child of its thing's body, tied to that by a joint, and has a
// ResettableBody that holds it until the ride is live.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class AudioClip;
}

/// Fits its joint to the size of the thing, which the joint wouldn't follow by itself.
class JointedPart : public Script {
public:
    void Update();

protected:
    /// The part is where it starts.
    virtual void FitJoint();
    /// Lets the part slide from where it is to a point so far above that, in its father's units.
    void FitSlide(float travel);
    bool IsLarge() const;

private:
    float m_FittedScale = 0;
};

/// A part that a hit sets off: it waits, pushes for a while, and is ready again.
class TriggeredPart : public JointedPart {
public:
    float Delay = 0, Duration = 0;

protected:
    enum class Phase { Idle, Waiting, PushBegins, Pushing, PushEnds };

    /// Once in each fixed step.
    Phase Step();
    /// The other's height in this part's space, against the part's own height in its father's.
    float GetHeightOver(const Collision& collision) const;
    void SetOff(const Collision& collision);

private:
    std::optional<float> m_StartTime;
    bool m_IsPushing = false;
};

/// A flap that is swung clockwise after a hit from below. A large one has twice the torque.
class ScaledJointAnchor : public TriggeredPart {
public:
    float Torque = 0;
    Ref<AudioClip> Clip;
    SCRIPT_FIELDS(Torque, Delay, Duration, Clip)

    void FixedUpdate();
    void OnCollisionEnter(Collision& collision);
};

/// A pad that shoots up after a hit from above, and is pulled back. A large one has twice the force.
class LinearLimitJointForce : public TriggeredPart {
public:
    Ref<AudioClip> StartClip, EndClip;
    float Force = 0;
    SCRIPT_FIELDS(StartClip, EndClip, Force, Delay, Duration)

    void FixedUpdate();
    void OnCollisionEnter(Collision& collision);

private:
    void FitJoint() override;
};

/// A piston that comes down until it hits something, waits, rises and waits. A large one has three times the forces.
class LinearLimitJointSound : public JointedPart {
public:
    Ref<AudioClip> RiseClip;
    Ref<AudioClip> ImpactClip; ///< without one it sounds like the landscape's ground
    float DownForce = 0, UpForce = 0;
    float WaitTime = 0; ///< at the top; at the bottom it is three times as long
    SCRIPT_FIELDS(RiseClip, ImpactClip, DownForce, UpForce, WaitTime)

    void Start();
    void FixedUpdate();
    void OnCollisionEnter(Collision&);

private:
    void FitJoint() override;
    void Move();
    void StopAt(float height);
    void TurnAround();

    bool m_GoesDown = false;
    std::optional<float> m_PauseStart;
};

/// A part on a hinge that hums while it spins.
class JointedPartSound : public JointedPart {
public:
    void Update();
};
