#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/BaseClasses/WalkedList.h"
#include "Runtime/Particles/Particle.h"

namespace Nuvak {

/// Owns the particles of its game object, adds new ones at a rate or in bursts, and has the components beside it move
/// and show them. Derived classes say where new ones start.
class ParticleEmitter : public Component {
    DECLARE_CLASS(ParticleEmitter, Component)
public:
    static constexpr unsigned kMaxParticleCount = 16250;

    ~ParticleEmitter() override;

    /// One that isn't enabled stands still, with all its particles.
    bool GetEnabled() const { return m_Enabled; }
    void SetEnabled(bool enabled) { m_Enabled = enabled; }
    /// Whether it makes particles by itself.
    bool GetEmit() const { return m_Emit; }
    void SetEmit(bool emit);
    /// What new particles start with, in the emitter's axes.
    const Vector3f& GetLocalVelocity() const { return m_LocalVelocity; }
    void SetLocalVelocity(const Vector3f& velocity) { m_LocalVelocity = velocity; }
    /// New particles are so many times as large and as fast as they were.
    void Magnify(float factor);

    /// Adds one particle with just these values, unless the emitter is full. Angles are in degrees. A ParticleAnimator
    /// paints over the colour, unless its "Does Animate Color?" is false.
    void Emit(const Vector3f& position, const Vector3f& velocity, float size, float energy, const ColorRGBAf& color,
              float rotation = 0, float angularVelocity = 0);
    void ClearParticles();

    ParticleArray& GetParticles() { return m_Particles; }
    const ParticleEmitterInfo& GetInfo() const { return m_Info; }

    /// Runs a frame of every active effect.
    static void UpdateAllEmitters();
    void UpdateParticles(float deltaTime);

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;

protected:
    /// What the particles of one frame have in common, in the space that they move in.
    struct Emission {
        unsigned count;
        float deltaTime;
        Vector3f velocity;
        Matrix3x3f rotation; ///< from the emitter's axes
    };

    /// Makes each particle with the steps below, in their order, and adds it. Adds none when they have no place.
    virtual void InitParticles(const Emission& emission) = 0;

    Particle BeginParticle(const Emission& emission, RandomGenerator& random) const;
    /// A point on the emitter's way through this frame, so that particles don't come in clumps.
    Vector3f PickOrigin(const Emission& emission, RandomGenerator& random) const;
    /// Adds the random velocity, and gives it its spin and size.
    void FinishParticle(Particle& particle, const Emission& emission, RandomGenerator& random) const;
    void AddParticle(const Particle& particle);

    const Vector3f& GetTangentVelocity() const { return m_TangentVelocity; }

private:
    Vector3f GetOrigin() const;
    void ResetOrigin() { m_PreviousOrigin = m_Origin = GetOrigin(); }
    unsigned TakeEmissionCount(float deltaTime);
    void UpdateEmission(float deltaTime);

    bool m_Enabled = true;
    bool m_Emit = true;
    float m_MinSize = 0.1f, m_MaxSize = 0.1f;
    float m_MinEnergy = 3, m_MaxEnergy = 3;
    float m_MinEmission = 50, m_MaxEmission = 50; // a second, or a burst
    Vector3f m_WorldVelocity, m_LocalVelocity, m_RandomVelocity;
    float m_EmitterVelocityScale = 0.05f; // how much of its own speed the emitter passes on
    Vector3f m_TangentVelocity;
    float m_AngularVelocity = 0, m_RandomAngularVelocity = 0; // degrees
    bool m_RandomRotation = false;
    bool m_OneShot = false; // a burst whenever no particle is left

    ParticleArray m_Particles;
    ParticleEmitterInfo m_Info;
    Vector3f m_Origin, m_PreviousOrigin;
    float m_OwedParticles = 0;     // the part of one that the last frame left over
    unsigned m_Capacity = 0;       // how many it makes by itself at most; only grows
    unsigned m_AddedByScripts = 0; // since it was cleared; they take no place from its own
    bool m_IsFirstEmission = true;
    ListPlace m_UpdatePlace;
};

} // namespace Nuvak
