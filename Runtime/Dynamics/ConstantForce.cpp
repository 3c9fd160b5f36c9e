#include "Runtime/Dynamics/ConstantForce.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/Rigidbody.h"

namespace Nuvak {

void ConstantForce::RegisterWithManagers() {
    GetFixedBehaviourManager().Join<&ConstantForce::FixedUpdate>(m_FixedUpdatePlace, *this);
}

void ConstantForce::UnregisterFromManagers() { GetFixedBehaviourManager().Leave(m_FixedUpdatePlace); }

void ConstantForce::FixedUpdate() {
    Rigidbody* body = GetComponent<Rigidbody>();
    if (!body) return;
    body->AddForce(m_Force);
    body->AddRelativeForce(m_RelativeForce);
    body->AddTorque(m_Torque);
    body->AddRelativeTorque(m_RelativeTorque);
}

template <class TransferFunction> void ConstantForce::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Force, "m_Force");
    transfer.Transfer(m_RelativeForce, "m_RelativeForce");
    transfer.Transfer(m_Torque, "m_Torque");
    transfer.Transfer(m_RelativeTorque, "m_RelativeTorque");
}

IMPLEMENT_CLASS(ConstantForce)

} // namespace Nuvak
