#pragma once

#include "Runtime/Particles/ParticleEmitter.h"

namespace Nuvak {

/// Starts particles within an ellipsoid around itself, or within a shell of it.
class EllipsoidParticleEmitter : public ParticleEmitter {
    DECLARE_CLASS(EllipsoidParticleEmitter, ParticleEmitter)
protected:
    void InitParticles(const Emission& emission) override;

private:
    Vector3f m_Ellipsoid = Vector3f::kOne; // its half axes
    float m_MinEmitterRange = 0;           // the share of it, from the middle, that stays empty
};

} // namespace Nuvak
