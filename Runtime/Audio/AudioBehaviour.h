#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// When a source or listener looks at where it is. Automatic becomes Fixed on and below a rigid body, else Dynamic.
enum class AudioVelocityUpdateMode : int { Automatic, Fixed, Dynamic };

/// What sources and listeners share: a place, and a velocity that comes from following it.
class AudioBehaviour : public Behaviour {
    DECLARE_CLASS(AudioBehaviour, Behaviour)
public:
    AudioVelocityUpdateMode GetVelocityUpdateMode() const { return m_VelocityUpdateMode; }
    void SetVelocityUpdateMode(AudioVelocityUpdateMode mode) { m_VelocityUpdateMode = mode; }

    /// The manager calls it with Fixed at every fixed step and with Dynamic once a frame.
    void Step(AudioVelocityUpdateMode step);

protected:
    virtual void Update3D();
    /// Where it is now, at rest: however it got there was no motion.
    void ResetMotion();

    Vector3f m_Position, m_Velocity;

private:
    AudioVelocityUpdateMode m_VelocityUpdateMode = AudioVelocityUpdateMode::Automatic;
};

} // namespace Nuvak
