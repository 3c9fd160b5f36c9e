#include "Game/Explosions/ExplosionScatterPart.h"

#include "NuvakEngine/Physics.h"
#include "Runtime/Scripting/ImplementScript.h"

void ExplosionScatterPart::Explode() {
    if (MustWait()) return;
    const int count = Mathf::FloorToInteger(Detail * static_cast<float>(Count));
    for (int i = 0; i < count; ++i) ThrowPiece();
}

void ExplosionScatterPart::ThrowPiece() const {
    Transform& centre = GetTransform();
    const Vector3 offset = Random::GetOnUnitSphere() * (Spread * Size);
    const Ref<GameObject> piece = Instantiate(Prefab, centre.GetPosition() + offset, centre.GetRotation());
    Destroy(piece, Duration * TimeScale);

    const float largest = Random::Range(MinScale, MaxScale) * Size;
    GetTransform(piece).SetLocalScale(Vector3::kOne * (Random::GetValue() * largest));
    GetTransform(piece).SetParent(&centre);
    GetComponent<Rigidbody>(piece)->SetVelocity(NormalizeSafe(offset) * (Speed * Size));
}

IMPLEMENT_SCRIPT(ExplosionScatterPart)
