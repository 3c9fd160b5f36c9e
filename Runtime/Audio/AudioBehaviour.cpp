#include "Runtime/Audio/AudioBehaviour.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

static AudioVelocityUpdateMode ResolveVelocityUpdateMode(const Transform* transform) {
    for (; transform; transform = transform->GetParent())
        if (transform->GetComponent<Rigidbody>()) return AudioVelocityUpdateMode::Fixed;
    return AudioVelocityUpdateMode::Dynamic;
}

void AudioBehaviour::Step(AudioVelocityUpdateMode step) {
    if (m_VelocityUpdateMode == AudioVelocityUpdateMode::Automatic)
        m_VelocityUpdateMode = ResolveVelocityUpdateMode(GetComponent<Transform>());
    if (m_VelocityUpdateMode == step) Update3D();
}

void AudioBehaviour::Update3D() {
    const Vector3f lastPosition = m_Position;
    ResetMotion();
    m_Velocity = (m_Position - lastPosition) * GetTimeManager().GetInverseDeltaTime();
}

void AudioBehaviour::ResetMotion() {
    if (const Transform* transform = GetComponent<Transform>()) m_Position = transform->GetPosition();
    m_Velocity = Vector3f::kZero;
}

template <class TransferFunction> void AudioBehaviour::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(AudioBehaviour)

} // namespace Nuvak
