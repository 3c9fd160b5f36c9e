#include "Game/Explosions/ExplosionForcePart.h"

#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "NuvakEngine/Particles.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

// What the power is multiplied by.
constexpr float kOnThing = 100;
constexpr float kOnOwnerOfPiece = 20;
constexpr float kOnBikeThroughWheel = 35;

// Speeds of 100 and 60 in one step, or what is light would leave the world, and a rider the sight of the land.
constexpr float kMostForcePerMass = 5000, kMostOnBikePerMass = 3000;

constexpr float kUpwards = 3; // the push comes from so far below, times the size

} // namespace

void ExplosionForcePart::Explode() {
    if (!IsOn || !HasEnoughDetail() || MustWait()) return;
    for (const Ref<Collider>& collider : Physics::OverlapSphere(GetTransform().GetPosition(), Radius))
        if (collider) Hit(GetTransform(collider));
}

void ExplosionForcePart::Hit(Transform& target) const {
    const bool isThing = GetGameObject(target).GetLayer() == Layers::kThings;
    if (!GetComponent<Rigidbody>(target)) {
        if (isThing && target.GetParent()) Push(target.GetParent()->GetParent(), kOnOwnerOfPiece, kMostForcePerMass);
        return;
    }
    Push(&target, isThing ? kOnThing : 1, kMostForcePerMass);
    if (!isThing && GameTexts::HasMark(target.GetName(), GameTexts::kWheelNameFragment))
        Push(&target.GetRoot(), kOnBikeThroughWheel, kMostOnBikePerMass);
    if (HitEffect) AttachHitEffect(target);
}

void ExplosionForcePart::Push(Transform* target, float factor, float mostPerMass) const {
    const Ref<Rigidbody> body = target && target != &GetTransform() ? GetComponent<Rigidbody>(target) : nullptr;
    if (!body) return;
    const float force = Mathf::Min(Power * Size * factor, mostPerMass * body->GetMass());
    body->AddExplosionForce(force, GetTransform().GetPosition(), Radius * Size, kUpwards * Size);
}

void ExplosionForcePart::AttachHitEffect(Transform& target) const {
    const Ref<GameObject> effect = Instantiate(HitEffect, GetTransform().GetPosition(), GetTransform().GetRotation());
    GetTransform(effect).SetParent(&target);
    GetTransform(effect).SetLocalPosition({});
    if (const Ref<ParticleEmitter> emitter = GetComponent<ParticleEmitter>(effect)) {
        emitter->SetEmit(true);
        Destroy(effect, HitEffectLifetime);
    }
}

void ExplosionForcePart::RestoreDefaults() {
    Radius = DefaultRadius;
    Power = DefaultPower;
}

IMPLEMENT_SCRIPT(ExplosionForcePart)
