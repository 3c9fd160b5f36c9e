#include "Game/Playground/Strut.h"

#include "Runtime/Scripting/ImplementScript.h"

Vector3 Strut::GetSpan() const {
    return ToVector3(ToVector2(Target->TransformPoint(TargetPoint) - GetTransform().GetPosition()));
}

void Strut::LateUpdate() {
    if (!Target) return;
    const Vector3 span = GetSpan();
    GetTransform().SetRotation(AxisAngleToQuaternion(Vector3::kForward, Mathf::Atan2(-span.x, span.y)));
    GetTransform().SetLocalScale({1, Mathf::Max(span.Length(), 1), 1});
}

template <class TransferFunction> void Strut::Transfer(TransferFunction& transfer) {
    transfer.Transfer(Target, "Target");
    transfer.Transfer(TargetPoint, "TargetPoint");
}

IMPLEMENT_SCRIPT(Strut)
