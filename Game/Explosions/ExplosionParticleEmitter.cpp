#include "Game/Explosions/ExplosionParticleEmitter.h"

#include "Runtime/Scripting/ImplementScript.h"

/// The copy of one that was awake has it already.
template <class Component> static Ref<Component> GetOrAddComponent(const Script& script) {
    const Ref<Component> component = script.GetComponent<Component>();
    return component ? component : Script::AddComponent<Component>(script);
}

void ExplosionParticleEmitter::Awake() {
    m_Emitter = GetOrAddComponent<EllipsoidParticleEmitter>(*this);
    m_Renderer = GetOrAddComponent<ParticleRenderer>(*this);
    m_Animator = GetOrAddComponent<ParticleAnimator>(*this);
    m_Emitter->SetHideFlags(kHideAndDontSave);
    m_Renderer->SetHideFlags(kHideAndDontSave);
    m_Animator->SetHideFlags(kHideAndDontSave);

    m_Emitter->SetEmit(false);
    m_Renderer->SetMaxParticleSize(MaxParticleSize);
    m_Animator->SetDamping(Damping);
    if (ExplodeOnAwake) Explode();
}

void ExplosionParticleEmitter::Update() {
    ExplosionPart::Update();
    SetGrowth();
    m_Age += Time::GetDeltaTime();
}

/// Of a size that goes from CurveStart at the burst towards 1.
float ExplosionParticleEmitter::GetCurveGrowth(float age) const {
    constexpr float kStep = 0.01f;
    const auto getSize = [&](float t) { return Lerp(CurveStart, 1.0f, 1 - 1 / (1 + t * CurveRate)); };
    return (getSize(age) / getSize(age - kStep) - 1) / kStep;
}

/// The curve is so steep at first that its value at the start of a long frame would blow the particles up.
void ExplosionParticleEmitter::SetGrowth() {
    m_Animator->SetSizeGrow(UseSizeCurve ? GetCurveGrowth(m_Age + Time::GetDeltaTime() / 2) : SizeGrow);
}

void ExplosionParticleEmitter::Explode() {
    if (!IsOn || MustWait()) return;
    m_Renderer->SetParticleRenderMode(RenderMode);
    m_Renderer->SetMaterial(Material);
    m_Animator->SetColorAnimation(GetColors());
    m_Animator->SetForce(Force);
    m_Age = 0;
    SetGrowth();

    const unsigned count = std::max(1u, ToCount(Count * Detail, ParticleEmitter::kMaxParticleCount));
    for (unsigned i = 0; i < count; ++i) EmitParticle();
}

void ExplosionParticleEmitter::EmitParticle() {
    const Vector3 position = GetTransform().GetPosition() + Random::GetInsideUnitSphere() * (Size * StartRadius);
    const Vector3 velocity = Scale(Random::GetInsideUnitSphere(), Velocity) * Size;
    const float size = Size * (SizeMin + Random::GetValue() * SizeRandom);
    const float energy = TimeScale * (Duration + Random::GetValue() * EnergyRandom);
    m_Emitter->Emit(position, velocity, size, energy, Color);
}

ParticleAnimator::ColorAnimation ExplosionParticleEmitter::GetColors() const {
    constexpr float kFading[] = {0.7f, 1, 0.5f, 0.3f, 0};
    ParticleAnimator::ColorAnimation colors;
    for (size_t i = 0; i < colors.size(); ++i)
        colors[i] = UseCustomColors ? CustomColors[static_cast<int>(i)] : Color * ColorRGBAf{1, 1, 1, kFading[i]};
    return colors;
}

void ExplosionParticleEmitter::SetCustomColors(const ParticleAnimator::ColorAnimation& colors) {
    UseCustomColors = true;
    CustomColors.assign(colors.begin(), colors.end());
}

void ExplosionParticleEmitter::RestoreDefaults() {
    Size = DefaultSize;
    Color = DefaultColor;
}

IMPLEMENT_SCRIPT(ExplosionParticleEmitter)
