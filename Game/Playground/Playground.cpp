#include "Game/Playground/Playground.h"

#include "Runtime/Scripting/ImplementScript.h"

namespace {

/// For a finger that has just missed, so that it doesn't hold thin air.
Vector3 MoveOnto(const Collider& collider, const Vector3& point) {
    RaycastHit hit;
    const Vector3 way = collider.GetBounds().center - point;
    return Physics::Raycast(point, way, hit, way.Length()) && hit.collider.Get() == &collider ? hit.point : point;
}

} // namespace

void Playground::Update() {
    for (int i = 0; i < Input::GetTouchCount(); ++i) {
        m_TidyUpAt = Time::GetTime() + TidyUpTime;
        if (const Touch touch = Input::GetTouch(i); touch.phase == kTouchBegan) Press(touch);
    }
    if (Time::GetTime() >= m_TidyUpAt) SetUpToys();
}

void Playground::SetUpToys() {
    DestroyImmediate(m_Toys);
    m_Toys = Instantiate(Toys);
    m_TidyUpAt = kInfinity;
}

void Playground::Press(const Touch& touch) {
    const Vector3 point = Grip::GetPointUnder(touch);
    for (const float radius : {1.0f, Reach / 2, Reach})
        for (const Ref<Collider>& collider : Physics::OverlapSphere(point, radius)) {
            if (collider == ResetSign) return SetUpToys();
            if (Rigidbody* body = collider->GetRigidbody())
                return Instantiate(GripPrefab, MoveOnto(*collider, point), {})->Hold(*body, touch.fingerID);
        }
}

template <class TransferFunction> void Playground::Transfer(TransferFunction& transfer) {
    transfer.Transfer(Toys, "Toys");
    transfer.Transfer(GripPrefab, "GripPrefab");
    transfer.Transfer(ResetSign, "ResetSign");
    transfer.Transfer(Reach, "Reach");
    transfer.Transfer(TidyUpTime, "TidyUpTime");
}

IMPLEMENT_SCRIPT(Playground)
