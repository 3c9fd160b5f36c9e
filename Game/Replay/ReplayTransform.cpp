#include "Game/Replay/ReplayTransform.h"

#include "Runtime/Scripting/ImplementScript.h"

ReplayTransformFrame ReplayTransform::Sample() {
    ReplayTransformFrame frame;
    m_Subject->GetPositionAndRotation(frame.Position, frame.Rotation);
    return frame;
}

/// Most things lie still, and any write would wake their bodies.
void ReplayTransform::Show(const ReplayTransformFrame& frame) {
    const ReplayTransformFrame now = Sample();
    if (now.Position != frame.Position || now.Rotation != frame.Rotation)
        m_Subject->SetPositionAndRotation(frame.Position, frame.Rotation);
}

void ReplayTransform::TakeOver() {
    m_LocalPosition = m_Subject->GetLocalPosition();
    m_LocalRotation = m_Subject->GetLocalRotation();
    const Ref<Rigidbody> body = GetComponent<Rigidbody>();
    if (!body || body->GetIsKinematic()) return;
    m_Motion = {body->GetPosition(), body->GetRotation(), body->GetVelocity(), body->GetAngularVelocity()};
    body->SetIsKinematic(true);
}

void ReplayTransform::Release() {
    if (m_Subject->GetLocalPosition() != m_LocalPosition || m_Subject->GetLocalRotation() != m_LocalRotation)
        m_Subject->SetLocalTRS(m_LocalPosition, m_LocalRotation, m_Subject->GetLocalScale());
    const std::optional<Motion> motion = std::exchange(m_Motion, std::nullopt);
    if (!motion) return;
    const Ref<Rigidbody> body = GetComponent<Rigidbody>();
    body->SetIsKinematic(false);
    body->SetPosition(motion->position);
    body->SetRotation(motion->rotation);
    body->SetVelocity(motion->velocity);
    body->SetAngularVelocity(motion->spin);
}

IMPLEMENT_SCRIPT(ReplayTransform)
