#pragma once

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Particles/ParticleEmitter.h"

namespace Nuvak {

/// Starts particles on a mesh: that of the MeshFilter beside it, or its own where there is no filter.
class MeshParticleEmitter : public ParticleEmitter {
    DECLARE_CLASS(MeshParticleEmitter, ParticleEmitter)
public:
    void SetMesh(Mesh* mesh) { m_Mesh = mesh; }

protected:
    void InitParticles(const Emission& emission) override;

private:
    const Mesh* GetMesh() const;
    size_t PickVertex(const Mesh& mesh, RandomGenerator& random);

    bool m_InterpolateTriangles = false; // anywhere on the first submesh, not only at vertices
    bool m_Systematic = false;           // one vertex after the other
    float m_MinNormalVelocity = 0, m_MaxNormalVelocity = 0;
    PPtr<Mesh> m_Mesh;

    size_t m_NextVertex = 0;
};

} // namespace Nuvak
