// The layers of particles in an explosion. They differ only in the settings that they give their emitters. A material
// that is left empty is the controller's.
#pragma once

#include "Game/Explosions/ExplosionParticleEmitter.h"

/// A part that bursts through emitters on children of its game object.
class ExplosionEmitterPart : public ExplosionPart {
protected:
    using Emitter = ExplosionParticleEmitter;

    Ref<Emitter> CreateEmitter(std::string_view name, const Ref<Material>& material,
                               const Ref<Material>& otherwise) const;
    /// Passes on size, colour and delays, and puts the emitter at the part's offset.
    void Configure(Emitter& emitter) const;
    /// Turns it to the main camera, if there is one, and puts it on the part's z axis.
    void FaceCamera(Emitter& emitter, float z) const;
    void Restore(float duration, const ColorRGBAf& color);
};

/// The fireball: a slow heart, faster flames around it, and soot.
class ExplosionTripleEmitterPart : public ExplosionEmitterPart {
public:
    Ref<Material> Material1, Material2, Material3;
    bool Explode1 = true, Explode2 = true, Explode3 = true;
    EXPLOSION_PART_FIELDS(Material1, Material2, Material3, Explode1, Explode2, Explode3)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;

private:
    void Burst(Emitter& emitter, float sizeMin, float sizeRandom, float speed) const;
    void BurstFire(Emitter& emitter, float sizeMin, float sizeRandom, float speed) const;
    void BurstSoot(Emitter& emitter) const;

    Ref<Emitter> m_Heart, m_Flames, m_Soot;
};

/// Two clouds of smoke that hang where the fireball was.
class ExplosionTwinEmitterPart : public ExplosionEmitterPart {
public:
    Ref<Material> Material1, Material2;
    bool Explode1 = true, Explode2 = true;
    EXPLOSION_PART_FIELDS(Material1, Material2, Explode1, Explode2)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;

private:
    void Burst(Emitter& emitter, float z, const Vector3& velocity) const;

    Ref<Emitter> m_Slow, m_Fast;
};

/// A layer of one emitter.
class ExplosionSingleEmitterPart : public ExplosionEmitterPart {
public:
    Ref<::Material> Material;
    Vector3 Velocity; ///< glow and flash only store it

protected:
    Ref<Emitter> m_Emitter;
};

/// Sparks that fall.
class ExplosionGravityEmitterPart : public ExplosionSingleEmitterPart {
public:
    EXPLOSION_PART_FIELDS(Material, Velocity)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;
};

/// Many puffs of smoke that spread and drift with the force.
class ExplosionEmitterPartA : public ExplosionSingleEmitterPart {
public:
    EXPLOSION_PART_FIELDS(Material, Velocity)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;
};

/// The glow: one large particle that stands still.
class ExplosionEmitterPartB : public ExplosionSingleEmitterPart {
public:
    EXPLOSION_PART_FIELDS(Material, Velocity)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;
};

/// The flash: one particle that grows very fast.
class ExplosionEmitterPartC : public ExplosionSingleEmitterPart {
public:
    ParticleRenderMode RenderMode = ParticleRenderMode::Billboard;
    EXPLOSION_PART_FIELDS(Material, Velocity, RenderMode)

    void Prepare() override;
    void Explode() override;
    void RestoreDefaults() override;
};
