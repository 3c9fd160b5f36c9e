#include "Runtime/Particles/ParticleAnimator.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"

namespace Nuvak {

namespace {

Vector3f PickWithin(const Vector3f& extent, RandomGenerator& random) {
    return {random.Range(-extent.x, extent.x), random.Range(-extent.y, extent.y), random.Range(-extent.z, extent.z)};
}

/// What a factor for a second comes to in a frame.
float OverFrame(float factor, float deltaTime) { return std::pow(std::max(factor, 0.0f), deltaTime); }

ColorRGBA32 GetColorAtAge(const Gradient& colors, const Particle& particle) {
    // Energy counts down, so the keys are counted from the last. In this order of `min`, no number means birth.
    constexpr int kLastKey = Gradient::kKeyCount - 1;
    const float stepsLeft = std::min(kLastKey - kMathEpsilon, particle.energy * kLastKey / particle.startEnergy);
    const int wholeSteps = static_cast<int>(stepsLeft);
    const int weight = static_cast<int>((stepsLeft - static_cast<float>(wholeSteps)) * 255 + 0.5f);
    const auto key = static_cast<size_t>(kLastKey - wholeSteps);
    return Blend(colors.keys[key], colors.keys[key - 1], static_cast<uint32_t>(weight));
}

} // namespace

ParticleAnimator::ColorAnimation ParticleAnimator::GetColorAnimation() const {
    ColorAnimation colors;
    std::ranges::transform(m_Colors.keys, colors.begin(), ColorRGBAf::FromRGBA32);
    return colors;
}

void ParticleAnimator::SetColorAnimation(const ColorAnimation& colors) {
    std::ranges::transform(colors, m_Colors.keys.begin(), ColorRGBA32::FromColorRGBAf);
}

bool ParticleAnimator::ShouldAutodestruct(const ParticleEmitterInfo& info) const {
    return m_Autodestruct.IsOnAndHasBegun() || (m_Autodestruct.IsOn() && info.hasEmitted && !info.emitOn);
}

Vector3f ParticleAnimator::GetRotationAxis(bool inWorldSpace) const {
    const Transform& transform = *GetComponent<Transform>();
    return inWorldSpace ? m_WorldRotationAxis + transform.TransformDirection(m_LocalRotationAxis)
                        : transform.InverseTransformDirection(m_WorldRotationAxis) + m_LocalRotationAxis;
}

void ParticleAnimator::Update(ParticleArray& particles, ParticleEmitterInfo& info, float deltaTime) {
    if (particles.empty()) {
        if (ShouldAutodestruct(info)) Autodestruct::DestroySoon(*GetGameObject());
        return;
    }
    m_Autodestruct.Begin();
    if (m_StopSimulation) return;

    const float damping = OverFrame(m_Damping, deltaTime);
    const float growth = OverFrame(1 + m_SizeGrow, deltaTime);
    const Vector3f push = m_Force * deltaTime;
    const Vector3f randomPush = m_RandomForce * deltaTime;
    const Vector3f turn = GetRotationAxis(info.useWorldSpace) * deltaTime;
    const bool isPushedAtRandom = randomPush != Vector3f::kZero, turns = turn != Vector3f::kZero;
    RandomGenerator& random = GetParticleRandom().forces;

    // The loop reads only locals: for all that the compiler knows, a particle's colour bytes could be any member.
    const bool animatesColor = m_DoesAnimateColor;
    const Gradient colors = m_Colors;
    ParticleBounds bounds;
    auto end = particles.end();
    for (auto next = particles.begin(); next != end;) {
        Particle& particle = *next;
        particle.energy -= deltaTime;
        if (!(particle.energy > 0)) {
            particle = *--end;
            continue;
        }
        Vector3f velocity = particle.velocity * damping + push;
        if (isPushedAtRandom) velocity += PickWithin(randomPush, random);
        if (turns) velocity += Cross(turn, velocity);
        particle.velocity = velocity;
        particle.position += velocity * deltaTime;
        particle.size *= growth;
        particle.rotation += particle.angularVelocity * deltaTime;
        bounds.Encapsulate(particle);
        if (animatesColor) particle.color = GetColorAtAge(colors, particle);
        ++next;
    }
    particles.erase(end, particles.end());
    info.bounds = bounds;
}

template <class TransferFunction> void ParticleAnimator::Transfer(TransferFunction& transfer) {
    static constexpr const char* kColorNames[] = {"colorAnimation[0]", "colorAnimation[1]", "colorAnimation[2]",
                                                  "colorAnimation[3]", "colorAnimation[4]"};
    Super::Transfer(transfer);
    transfer.Transfer(m_DoesAnimateColor, "Does Animate Color?");
    transfer.Align();
    for (size_t i = 0; i < Gradient::kKeyCount; ++i) transfer.Transfer(m_Colors.keys[i], kColorNames[i]);
    transfer.Transfer(m_WorldRotationAxis, "worldRotationAxis");
    transfer.Transfer(m_LocalRotationAxis, "localRotationAxis");
    transfer.Transfer(m_SizeGrow, "sizeGrow");
    transfer.Transfer(m_RandomForce, "rndForce");
    transfer.Transfer(m_Force, "force");
    transfer.Transfer(m_Damping, "damping");
    transfer.Transfer(m_StopSimulation, "stopSimulation");
    m_Autodestruct.TransferAs(transfer, "autodestruct");
}

IMPLEMENT_CLASS(ParticleAnimator)

} // namespace Nuvak
