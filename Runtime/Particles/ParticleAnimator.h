#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Particles/Autodestruct.h"
#include "Runtime/Particles/Gradient.h"
#include "Runtime/Particles/Particle.h"

namespace Nuvak {

/// Ages, moves, colours and grows the particles of the emitter beside it. Without one they stay as they are for good.
class ParticleAnimator : public Component {
    DECLARE_CLASS(ParticleAnimator, Component)
public:
    /// From birth to death.
    using ColorAnimation = std::array<ColorRGBAf, Gradient::kKeyCount>;

    ColorAnimation GetColorAnimation() const;
    void SetColorAnimation(const ColorAnimation& colors);
    /// The share of its speed that a particle has left after a second.
    void SetDamping(float damping) { m_Damping = damping; }
    /// The share of its size that it gains in a second.
    void SetSizeGrow(float sizeGrow) { m_SizeGrow = sizeGrow; }
    void SetForce(const Vector3f& force) { m_Force = force; }

    // For the emitter.
    void Update(ParticleArray& particles, ParticleEmitterInfo& info, float deltaTime);
    /// Whether the game object ends when no particle is left.
    bool ShouldAutodestruct(const ParticleEmitterInfo& info) const;

private:
    Vector3f GetRotationAxis(bool inWorldSpace) const;

    bool m_DoesAnimateColor = true;
    Gradient m_Colors = {
        {{{255, 255, 255, 10}, {255, 255, 255, 180}, {255, 255, 255, 255}, {255, 255, 255, 180}, {255, 255, 255, 10}}}};
    Vector3f m_WorldRotationAxis, m_LocalRotationAxis; // velocities turn about them, by their length in a second
    float m_SizeGrow = 0;
    Vector3f m_RandomForce, m_Force;
    float m_Damping = 1;
    bool m_StopSimulation = false;
    Autodestruct m_Autodestruct;
};

} // namespace Nuvak
