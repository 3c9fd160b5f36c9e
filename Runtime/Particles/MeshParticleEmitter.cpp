#include "Runtime/Particles/MeshParticleEmitter.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Meshes/MeshFilter.h"

namespace Nuvak {

namespace {

struct SurfacePoint {
    Vector3f position;
    Vector3f normal; // zero for a mesh without normals
};

SurfacePoint GetVertex(const Mesh& mesh, size_t index) {
    return {mesh.GetVertices()[index], mesh.GetNormals().empty() ? Vector3f::kZero : mesh.GetNormals()[index]};
}

/// The submesh must have a triangle.
std::span<const uint16_t> PickTriangle(const Mesh& mesh, const SubMesh& subMesh, RandomGenerator& random) {
    const std::span<const uint16_t> indices = mesh.GetIndices(subMesh);
    const IndexRange& range = subMesh.range;
    if (!range.isTriStrip) return indices.subspan(static_cast<size_t>(random.RangeInt(0, range.triangleCount)) * 3, 3);

    // What only leads from one run of a strip to the next is passed over.
    const auto pick = [&] { return static_cast<size_t>(random.RangeInt(0, range.indexCount - 2)); };
    const auto isTriangle = [&](size_t i) {
        return indices[i] != indices[i + 1] && indices[i + 1] != indices[i + 2] && indices[i] != indices[i + 2];
    };
    size_t first = pick();
    if (!isTriangle(first)) first = pick(); // or the start of each run would get all that missed before it
    while (!isTriangle(first)) first = first + 3 < indices.size() ? first + 1 : pick();
    return indices.subspan(first, 3);
}

SurfacePoint PickOnTriangles(const Mesh& mesh, RandomGenerator& random) {
    const std::span<const uint16_t> corners = PickTriangle(mesh, mesh.GetSubMesh(0), random);
    const Vector3f weights = random.BarycentricWeights();
    SurfacePoint point;
    for (int i = 0; i < 3; ++i) {
        const SurfacePoint corner = GetVertex(mesh, corners[static_cast<size_t>(i)]);
        point.position += corner.position * weights[i];
        point.normal += corner.normal * weights[i];
    }
    return point;
}

} // namespace

const Mesh* MeshParticleEmitter::GetMesh() const {
    const MeshFilter* filter = GetComponent<MeshFilter>();
    if (filter) return filter->GetSharedMesh();
    return m_Mesh;
}

size_t MeshParticleEmitter::PickVertex(const Mesh& mesh, RandomGenerator& random) {
    if (!m_Systematic) return static_cast<size_t>(random.RangeInt(0, mesh.GetVertexCount()));
    if (m_NextVertex >= mesh.GetVertices().size()) m_NextVertex = 0;
    return m_NextVertex++;
}

void MeshParticleEmitter::InitParticles(const Emission& emission) {
    const Mesh* mesh = GetMesh();
    if (!mesh || mesh->GetSubMeshCount() == 0 || mesh->GetSubMesh(0).range.indexCount == 0) return;
    const bool onTriangles = m_InterpolateTriangles && !m_Systematic && mesh->GetSubMesh(0).range.triangleCount > 0;

    const Matrix4x4f scale = GetComponent<Transform>()->GetWorldScaleMatrix(ScaleTypeUniform | ScaleTypeNonUniform);
    const Matrix3x3f pointMatrix = emission.rotation * Matrix3x3f::FromMatrix4x4(scale);
    Matrix3x3f normalMatrix = pointMatrix;
    normalMatrix.InvertTranspose();

    RandomGenerator& random = GetParticleRandom().meshes;
    for (unsigned i = 0; i < emission.count; ++i) {
        const size_t vertex = onTriangles ? 0 : PickVertex(*mesh, random);
        Particle particle = BeginParticle(emission, random);
        const SurfacePoint point = onTriangles ? PickOnTriangles(*mesh, random) : GetVertex(*mesh, vertex);
        particle.position = PickOrigin(emission, random) + pointMatrix * point.position;
        particle.velocity +=
            random.Range(m_MinNormalVelocity, m_MaxNormalVelocity) * NormalizeSafe(normalMatrix * point.normal);
        FinishParticle(particle, emission, random);
        AddParticle(particle);
    }
}

template <class TransferFunction> void MeshParticleEmitter::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_InterpolateTriangles, "m_InterpolateTriangles");
    transfer.Transfer(m_Systematic, "m_Systematic");
    transfer.Align();
    transfer.Transfer(m_MinNormalVelocity, "m_MinNormalVelocity");
    transfer.Transfer(m_MaxNormalVelocity, "m_MaxNormalVelocity");
    transfer.Transfer(m_Mesh, "m_Mesh");
}

IMPLEMENT_CLASS(MeshParticleEmitter)

} // namespace Nuvak
