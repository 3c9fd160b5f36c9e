// Makes one mesh of many, so that things that never move are drawn in one call.
#pragma once

#include "Runtime/Math/Matrix4x4f.h"

#include <span>

namespace Nuvak {

class Mesh;

/// All vertices of a mesh, and the triangles of one of its submeshes. Without a mesh it is passed over.
struct CombineInstance {
    const Mesh* mesh = nullptr;
    int subMeshIndex = 0;
    Matrix4x4f transform = {};
};

/// The output gets every channel that any input has, and strips when all inputs are strips. Unless they are merged,
/// each input becomes a submesh. What can't be done, such as more than Mesh::kMaxVertexCount vertices, is reported and
/// leaves the output as it was.
bool CombineMeshes(std::span<const CombineInstance> instances, Mesh& output, bool mergeSubMeshes = true,
                   bool useMatrices = true);

} // namespace Nuvak
