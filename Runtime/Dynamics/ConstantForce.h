#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// Pushes and turns the body of its game object in every step: in the world's space, and in the body's own.
class ConstantForce : public Behaviour {
    DECLARE_CLASS(ConstantForce, Behaviour)
protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    void FixedUpdate();

    Vector3f m_Force;
    Vector3f m_RelativeForce;
    Vector3f m_Torque;
    Vector3f m_RelativeTorque;
    ListPlace m_FixedUpdatePlace;
};

} // namespace Nuvak
