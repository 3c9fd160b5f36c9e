#include "Runtime/Particles/WorldParticleCollider.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"

namespace Nuvak {

bool WorldParticleCollider::Bounce(Particle& particle, const Space& space, float deltaTime, RaycastHit& hit) const {
    const Vector3f velocity = TransformDirection3x3(space.toWorld, particle.velocity);
    const Vector3f step = velocity * deltaTime;
    const Vector3f start = TransformPoint3x4(space.toWorld, particle.position) - step;
    const float length = step.Length();
    if (length < kMathEpsilon || !std::isfinite(length + start.LengthSquared() + particle.size)) return false;
    if (!GetPhysicsManager().Raycast(start, step / length, length + particle.size / 2, hit, m_CollidesWith.m_Bits))
        return false;

    const Vector3f reflected = velocity - 2 * Dot(velocity, hit.normal) * hit.normal;
    particle.velocity = TransformDirection3x3(space.fromWorld, reflected * m_BounceFactor);
    // A little more than its radius away, so that it is free.
    particle.position = TransformPoint3x4(space.fromWorld, hit.point + 0.51f * particle.size * hit.normal);
    particle.energy -= m_CollisionEnergyLoss;
    return true;
}

bool WorldParticleCollider::IsSpent(const Particle& particle) const {
    return !(particle.energy > 0) || particle.velocity.LengthSquared() < m_MinKillVelocity * m_MinKillVelocity;
}

void WorldParticleCollider::UpdateParticleCollisions(ParticleArray& particles, ParticleEmitterInfo& info,
                                                     float deltaTime) {
    const Transform& transform = *GetComponent<Transform>();
    const Space space =
        info.useWorldSpace ? Space{} : Space{transform.GetWorldTRMatrix(), transform.GetWorldTRInverseMatrix()};
    RaycastHit hit;
    for (size_t i = 0; i < particles.size();) {
        if (Bounce(particles[i], space, deltaTime, hit)) {
            if (m_SendCollisionMessage) m_HitObjectIDs.push_back(hit.collider->GetGameObject()->GetInstanceID());
            if (IsSpent(particles[i])) {
                KillParticle(particles, i);
                continue;
            }
            info.bounds.Encapsulate(particles[i]);
        }
        ++i;
    }
    SendCollisionMessages();
}

void WorldParticleCollider::SendCollisionMessages() {
    const KeepDeletedObjects keep;
    ForEachLiving<GameObject>(m_HitObjectIDs, [&](GameObject& other) {
        if (IsActive() && other.IsActive()) GetGameObject()->DispatchMessage("OnParticleCollision", other);
        if (IsActive() && other.IsActive()) other.DispatchMessage("OnParticleCollision", *GetGameObject());
    });
    m_HitObjectIDs.clear();
}

template <class TransferFunction> void WorldParticleCollider::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_BounceFactor, "m_BounceFactor");
    transfer.Transfer(m_CollisionEnergyLoss, "m_CollisionEnergyLoss");
    transfer.Transfer(m_CollidesWith, "m_CollidesWith");
    transfer.Transfer(m_SendCollisionMessage, "m_SendCollisionMessage");
    transfer.Align();
    transfer.Transfer(m_MinKillVelocity, "m_MinKillVelocity");
}

IMPLEMENT_CLASS(WorldParticleCollider)

} // namespace Nuvak
