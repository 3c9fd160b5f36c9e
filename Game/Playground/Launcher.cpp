#include "Game/Playground/Launcher.h"

#include "Game/Playground/Ragdoll.h"
#include "Runtime/Scripting/ImplementScript.h"

void Launcher::OnTriggerEnter(Collider& other) {
    const Ref<Rigidbody> body = other.GetRigidbody();
    const Vector3 start = body->GetPosition();
    const float gravity = -Physics::GetGravity().y;
    const auto timeToFall = [&](float height) { return std::sqrt(2 * height / gravity); };
    const float rise = timeToFall(Apex - start.y), fall = timeToFall(Apex - Target.y);
    const Vector3 velocity = {(Target.x - start.x) / (rise + fall), gravity * rise, 0};

    body->SetVelocity(velocity);
    if (const Ref<Ragdoll> ragdoll = Ragdoll::Of(*body))
        for (Rigidbody* part : GetComponentsInChildren<Rigidbody>(ragdoll))
            if (Distance(part->GetPosition(), start) < Reach) part->SetVelocity(velocity);
    m_PadHeight = PadJump;
}

void Launcher::Update() {
    Pad->SetLocalPosition(Vector3::kUp * m_PadHeight);
    m_PadHeight = Mathf::Lerp(m_PadHeight, 0, Time::GetDeltaTime());
}

template <class TransferFunction> void Launcher::Transfer(TransferFunction& transfer) {
    transfer.Transfer(Target, "Target");
    transfer.Transfer(Apex, "Apex");
    transfer.Transfer(Reach, "Reach");
    transfer.Transfer(Pad, "Pad");
    transfer.Transfer(PadJump, "PadJump");
}

IMPLEMENT_SCRIPT(Launcher)
