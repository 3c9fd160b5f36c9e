#include "Runtime/Meshes/MeshSkinning.h"

#include "Runtime/Meshes/Mesh.h"

#include <bit>
#include <cstring>

namespace Nuvak {

SkinInfluences::SkinInfluences(std::span<const BoneInfluence> skin, int bonesPerVertex) {
    const auto addWeight = [&](float weight) { m_Words.push_back(std::bit_cast<uint32_t>(weight)); };
    for (const auto& [weight, boneIndex] : skin) {
        if (bonesPerVertex == 4) std::ranges::for_each(weight, addWeight);
        if (bonesPerVertex == 2) {
            const float sum = weight[0] + weight[1];
            addWeight(sum > 0 ? weight[0] / sum : 1);
            addWeight(sum > 0 ? weight[1] / sum : 0);
        }
        m_Words.insert(m_Words.end(), boneIndex, boneIndex + bonesPerVertex);
        for (const uint32_t index : boneIndex) m_MaxBoneIndex = std::max(m_MaxBoneIndex, index);
    }
}

void DeformSkinnedMesh(const SkinMeshInfo& info) {
    // One matrix for each bone, so that a vertex blends at most four. Their room stays for the next mesh.
    thread_local std::vector<Matrix4x4f> matrices;
    matrices.resize(info.bones.size());
    MultiplyMatrixArrayWithBase4x4(info.rootMatrix, info.bones.data(), info.bindPoses.data(), matrices.data(),
                                   matrices.size());
    SkinVertices(info.layout, info.bonesPerVertex, matrices.data(), info.influences, info.source, info.destination,
                 info.vertexCount);
}

AABB GetVertexBounds(VertexLayout layout, const void* vertices, size_t count) {
    MinMaxAABB bounds;
    const auto* bytes = static_cast<const std::byte*>(vertices);
    for (size_t i = 0; i < count; ++i) {
        Vector3f position;
        std::memcpy(&position, bytes + i * layout.GetSize(), sizeof(position));
        bounds.Encapsulate(position);
    }
    return bounds.ToAABB();
}

} // namespace Nuvak
