#include "Runtime/Particles/EllipsoidParticleEmitter.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

namespace {

/// Around the up axis, across that, and outwards.
Matrix3x3f GetTangentAxes(const Vector3f& offset) {
    return Matrix3x3f::FromColumns(NormalizeSafe(Vector3f{offset.z, 0, -offset.x}),
                                   NormalizeSafe(Vector3f{offset.x, 0, -offset.y}), NormalizeSafe(offset));
}

} // namespace

void EllipsoidParticleEmitter::InitParticles(const Emission& emission) {
    RandomGenerator& random = GetParticleRandom().ellipsoids;
    for (unsigned i = 0; i < emission.count; ++i) {
        Particle particle = BeginParticle(emission, random);
        const Vector3f origin = PickOrigin(emission, random);
        const Vector3f onSurface = Scale(random.OnUnitSphere(), m_Ellipsoid);
        const Vector3f offset = onSurface * std::cbrt(random.Range(m_MinEmitterRange, 1));
        particle.position = origin + emission.rotation * offset;
        particle.velocity += emission.rotation * (GetTangentAxes(offset) * GetTangentVelocity());
        FinishParticle(particle, emission, random);
        AddParticle(particle);
    }
}

template <class TransferFunction> void EllipsoidParticleEmitter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Align();
    transfer.Transfer(m_Ellipsoid, "m_Ellipsoid");
    transfer.Transfer(m_MinEmitterRange, "m_MinEmitterRange");
}

IMPLEMENT_CLASS(EllipsoidParticleEmitter)

} // namespace Nuvak
