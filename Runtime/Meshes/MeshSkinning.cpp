#include "Runtime/Meshes/MeshSkinning.h"

#include <cstring>
#include <vector>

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
