#include "Game/Playground/Grip.h"

#include "Runtime/Camera/Camera.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

std::optional<Touch> FindHeldTouch(int fingerID) {
    for (int i = 0; i < Input::GetTouchCount(); ++i) {
        const Touch touch = Input::GetTouch(i);
        if (touch.fingerID == fingerID && touch.phase != kTouchEnded && touch.phase != kTouchCancelled) return touch;
    }
    return std::nullopt;
}

Vector3 LimitLength(const Vector3& v, float length) { return NormalizeSafe(v) * Mathf::Min(v.Length(), length); }

} // namespace

Vector3 Grip::GetPointUnder(const Touch& touch) {
    const Ray ray = Ref(Camera::GetMain())->ScreenPointToRay(ToVector3(touch.position));
    return ToVector3(ToVector2(ray.GetPoint(-ray.origin.z / ray.direction.z)));
}

void Grip::Hold(Rigidbody& body, int fingerID) {
    m_FingerID = fingerID;
    m_Held = body;
    m_Goal = GetTransform().GetPosition();
    GetComponent<Joint>()->SetConnectedBody(&body);
    Band->Target = GetTransform(body);
    Band->TargetPoint = Band->Target->InverseTransformPoint(m_Goal);
    m_Ragdoll = Ragdoll::Of(body);
}

void Grip::Update() {
    const std::optional<Touch> touch = FindHeldTouch(m_FingerID);
    if (!touch || !m_Held) return LetGo();
    m_Goal = GetPointUnder(*touch);
    m_Goal.y = Mathf::Max(m_Goal.y, 0); // nothing is pressed into the ground
    m_Speed = Distance(m_Goal, GetTransform().GetPosition()) / Time::GetDeltaTime();
    if (m_Ragdoll) m_Ragdoll->FeelPull(Band->GetLength());
}

/// The finger jumps from frame to frame. The grip glides after it over the steps between them.
void Grip::FixedUpdate() {
    const Vector3 position = GetTransform().GetPosition();
    GetTransform().SetPosition(position + LimitLength(m_Goal - position, m_Speed * Time::GetDeltaTime()));
}

void Grip::LetGo() {
    if (m_Held) m_Held->SetVelocity(LimitLength(m_Held->GetVelocity(), GreatestThrow));
    Destroy(GetGameObject());
}

template <class TransferFunction> void Grip::Transfer(TransferFunction& transfer) {
    transfer.Transfer(Band, "Band");
    transfer.Transfer(GreatestThrow, "GreatestThrow");
}

IMPLEMENT_SCRIPT(Grip)
