// The layers of particles in an explosion. They differ only in the settings that they give their emitters. A material
// that is left empty is the controller's.
#pragma once

#include "Game/Explosions/ExplosionController.h"
#include "Game/Explosions/ExplosionParticleEmitter.h"

/// A part that bursts through emitters on children of its game object.
class ExplosionEmitterPart : public ExplosionPart {
public:
    /// Takes the controller's materials for those that are empty, or for all.
    virtual void SetMaterials(bool force) = 0;

protected:
    using Emitter = ExplosionParticleEmitter;

    Ref<Emitter> CreateEmitter(std::string_view name, const Ref<Material>& material) const;
    /// Passes on size, colour and delays, and puts the emitter at the part's offset.
    void Configure(Emitter& emitter) const;
    /// Turns it to the main camera, if there is one, and puts it on the part's z axis.
    void FaceCamera(Emitter& emitter, float z) const;
    void Restore(float size, float duration, const ColorRGBAf& color);
};

/// The fireball: a slow heart, faster flames around it, and soot.
class ExplosionTripleEmitterPart : public ExplosionEmitterPart {
public:
    Ref<Material> Material1, Material2, Material3;
    bool Explode1 = true, Explode2 = true, Explode3 = true;
    // What RestoreDefaults writes.
    float DefaultSize = 1, DefaultDuration = 3;
    ColorRGBAf DefaultColor = {1, 0.423f, 0, 0.5f};
    EXPLOSION_PART_FIELDS(Material1, Material2, Material3, Explode1, Explode2, Explode3, DefaultSize, DefaultDuration,
                          DefaultColor)

    void SetMaterials(bool force) override;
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
    ColorRGBAf DefaultColor = {0.5f, 0.5f, 0.5f, 0.5f}; ///< what RestoreDefaults writes
    EXPLOSION_PART_FIELDS(Material1, Material2, Explode1, Explode2, DefaultColor)

    void SetMaterials(bool force) override;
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
    Ref<Nuvak::Material> Material;
    Vector3 Velocity; ///< glow and flash only store it

    // What RestoreDefaults writes.
    float DefaultSize = 1, DefaultDuration;
    ColorRGBAf DefaultColor;
    Vector3 DefaultVelocity, DefaultForce;

    void SetMaterials(bool force) override;
    void RestoreDefaults() override;

protected:
    ExplosionSingleEmitterPart(Ref<Nuvak::Material> ExplosionController::*material, float duration,
                               const ColorRGBAf& color, const Vector3& velocity = {}, const Vector3& force = {})
        : DefaultDuration(duration), DefaultColor(color), DefaultVelocity(velocity), DefaultForce(force),
          m_ControllerMaterial(material) {}

    Ref<Emitter> m_Emitter;

private:
    Ref<Nuvak::Material> ExplosionController::*m_ControllerMaterial;
};

#define SINGLE_EMITTER_PART_FIELDS(...)                                                                                \
    EXPLOSION_PART_FIELDS(Material, Velocity, DefaultSize, DefaultDuration, DefaultColor, DefaultVelocity,             \
                          DefaultForce __VA_OPT__(, ) __VA_ARGS__)

/// Sparks that fall.
class ExplosionGravityEmitterPart : public ExplosionSingleEmitterPart {
public:
    ExplosionGravityEmitterPart()
        : ExplosionSingleEmitterPart(&ExplosionController::MaterialF, 4, ColorRGBAf::kWhite, {155, 155, 155},
                                     {0, -9.81f, 0}) {}
    SINGLE_EMITTER_PART_FIELDS()

    void Prepare() override;
    void Explode() override;
};

/// Many puffs of smoke that spread and drift with the force.
class ExplosionEmitterPartA : public ExplosionSingleEmitterPart {
public:
    ExplosionEmitterPartA()
        : ExplosionSingleEmitterPart(&ExplosionController::MaterialD, 5, ColorRGBAf::kWhite, {155, 5, 155},
                                     {0.162f, 2.56f, 0}) {}
    SINGLE_EMITTER_PART_FIELDS()

    void Prepare() override;
    void Explode() override;
};

/// The glow: one large particle that stands still.
class ExplosionEmitterPartB : public ExplosionSingleEmitterPart {
public:
    ExplosionEmitterPartB() : ExplosionSingleEmitterPart(&ExplosionController::MaterialG, 3, ColorRGBAf::kBlack) {}
    SINGLE_EMITTER_PART_FIELDS()

    void Prepare() override;
    void Explode() override;
};

/// The flash: one particle that grows very fast.
class ExplosionEmitterPartC : public ExplosionSingleEmitterPart {
public:
    ParticleRenderMode RenderMode = ParticleRenderMode::Billboard;

    ExplosionEmitterPartC() : ExplosionSingleEmitterPart(&ExplosionController::MaterialE, 0.25f, ColorRGBAf::kWhite) {}
    SINGLE_EMITTER_PART_FIELDS(RenderMode)

    void Prepare() override;
    void Explode() override;
};
