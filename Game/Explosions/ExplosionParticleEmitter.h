#pragma once

#include "Game/Explosions/ExplosionPart.h"
#include "NuvakEngine/Particles.h"
#include "NuvakEngine/Rendering.h"

/// Emits one burst of particles for each explosion, with particle components that it adds to its game object. Usually
/// an ExplosionEmitterPart makes it and writes its settings.
class ExplosionParticleEmitter : public ExplosionPart {
public:
    Ref<Nuvak::Material> Material;
    ParticleRenderMode RenderMode = ParticleRenderMode::Billboard;
    bool ExplodeOnAwake = false;
    float Count = 1;
    float EnergyRandom = 0; ///< how much longer than the duration a particle may live

    // These grow with the size.
    float StartRadius = 1;
    Vector3 Velocity = Vector3::kOne; ///< the greatest along each axis
    float SizeMin = 1, SizeRandom = 0;

    float Damping = 0.1300004f;
    float MaxParticleSize = 2; ///< in widths of the view
    bool UseSizeCurve = true;  ///< particles swell fast at first and then hardly at all
    float CurveStart = 0.1f;   ///< their share of the full size at the burst
    float CurveRate = 3;
    float SizeGrow = 20;          ///< otherwise
    bool UseCustomColors = false; ///< otherwise the colour fades
    /// From birth to death.
    ScriptArray<ColorRGBAf> CustomColors = ScriptArray<ColorRGBAf>(5, {0, 0, 0, 0});

    // What RestoreDefaults writes.
    float DefaultSize = 1;
    ColorRGBAf DefaultColor = ColorRGBAf::kWhite;

    EXPLOSION_PART_FIELDS(Material, RenderMode, ExplodeOnAwake, Count, EnergyRandom, StartRadius, Velocity, SizeMin,
                          SizeRandom, Damping, MaxParticleSize, UseSizeCurve, CurveStart, CurveRate, SizeGrow,
                          UseCustomColors, CustomColors, DefaultSize, DefaultColor)

    void SetCustomColors(const ParticleAnimator::ColorAnimation& colors);

    /// Nothing is left to prepare after Awake, so it only leaves a line in the log.
    void Prepare() override { Debug::Log("Ready"); }
    void Explode() override;
    void RestoreDefaults() override;

    void Awake();
    void Update();

private:
    ParticleAnimator::ColorAnimation GetColors() const;
    void EmitParticle();
    float GetCurveGrowth(float age) const;
    void SetGrowth();

    Ref<ParticleEmitter> m_Emitter;
    Ref<ParticleRenderer> m_Renderer;
    Ref<ParticleAnimator> m_Animator;
    float m_Age = 0; ///< of the last burst, when this frame began
};
