// Moves the vertices of a mesh with its bones.
#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/Math/VertexKernels.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Nuvak {

struct BoneInfluence;

/// The bones of each vertex as SkinVertices takes them, for 1, 2 or 4 bones to a vertex.
class SkinInfluences {
public:
    SkinInfluences() = default;
    SkinInfluences(std::span<const BoneInfluence> skin, int bonesPerVertex);

    const void* GetData() const { return m_Words.data(); }
    /// Of all four bones, with a negative index as a huge one. There must be more bones than this.
    uint32_t GetMaxBoneIndex() const { return m_MaxBoneIndex; }

private:
    std::vector<uint32_t> m_Words;
    uint32_t m_MaxBoneIndex = 0;
};

/// One mesh to deform. Any thread may do it: it reads only what stands here.
struct SkinMeshInfo {
    Matrix4x4f rootMatrix;             ///< applied last, to bring the vertices into the space that they are drawn in
    std::span<const Matrix4x4f> bones; ///< where each bone is in the world
    std::span<const Matrix4x4f> bindPoses; ///< and how the mesh stood to it when they were tied, one for each bone
    int bonesPerVertex = 4;                ///< 1, 2 or 4
    const void* influences = nullptr;      ///< as SkinInfluences holds them
    VertexLayout layout;                   ///< of source and destination
    const void* source = nullptr;
    void* destination = nullptr;
    size_t vertexCount = 0;
};

void DeformSkinnedMesh(const SkinMeshInfo& info);
/// The box around vertices of a layout, which must not be none.
AABB GetVertexBounds(VertexLayout layout, const void* vertices, size_t count);

} // namespace Nuvak
