#pragma once

#include "Runtime/BaseClasses/BitField.h"
#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Particles/Particle.h"

namespace Nuvak {

struct RaycastHit;

/// Bounces the particles of the emitter beside it off colliders, with a ray for each along its last step.
class WorldParticleCollider : public Component {
    DECLARE_CLASS(WorldParticleCollider, Component)
public:
    /// For the emitter, after the particles have moved. Scripts hear of the hits at the end.
    void UpdateParticleCollisions(ParticleArray& particles, ParticleEmitterInfo& info, float deltaTime);

private:
    /// The space that the particles move in.
    struct Space {
        Matrix4x4f toWorld, fromWorld;
    };

    /// False when the particle has met nothing.
    bool Bounce(Particle& particle, const Space& space, float deltaTime, RaycastHit& hit) const;
    bool IsSpent(const Particle& particle) const;
    void SendCollisionMessages();

    float m_BounceFactor = 0.5f;
    float m_CollisionEnergyLoss = 0;
    BitField m_CollidesWith;
    bool m_SendCollisionMessage = false;
    float m_MinKillVelocity = 0; // what bounces off more slowly dies

    std::vector<int> m_HitObjectIDs; // of this frame, one for each particle
};

} // namespace Nuvak
