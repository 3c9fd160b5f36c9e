// The packed form in which a mesh may store its arrays, at less precision. Colours and bind poses stay as they are.
#pragma once

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/PackedBitVector.h"

namespace Nuvak {

/// The arrays of a mesh that are stored either plain or packed.
struct PackableArrays {
    std::vector<Vector3f> vertices, normals;
    std::vector<Vector4f> tangents;
    std::vector<Vector2f> uv, uv1;
    std::vector<BoneInfluence> skin;
};

struct CompressedMesh {
    PackedBitVectorFloat m_Vertices;
    PackedBitVectorFloat m_UV;                  ///< the first set, then the second
    PackedBitVectorFloat m_BindPoses;           ///< read, but never written
    PackedBitVectorFloat m_Normals, m_Tangents; ///< x and y; z follows from them and its sign
    PackedBitVectorInt m_Weights;               ///< in 31ths, for each vertex until they add up or three are given
    PackedBitVectorInt m_NormalSigns, m_TangentSigns, m_BoneIndices, m_Triangles;

    void Compress(const PackableArrays& arrays, std::span<const uint16_t> indices);
    /// Gives the indices as stored ones of `indexSize` bytes. False when some of it is damaged. Arrays may then be
    /// missing, or of any length.
    bool Decompress(PackableArrays& arrays, std::vector<Matrix4x4f>& bindPoses, std::vector<uint8_t>& indexBytes,
                    size_t indexSize) const;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Vertices, "m_Vertices");
        transfer.Transfer(m_UV, "m_UV");
        transfer.Transfer(m_BindPoses, "m_BindPoses");
        transfer.Transfer(m_Normals, "m_Normals");
        transfer.Transfer(m_Tangents, "m_Tangents");
        transfer.Transfer(m_Weights, "m_Weights");
        transfer.Transfer(m_NormalSigns, "m_NormalSigns");
        transfer.Transfer(m_TangentSigns, "m_TangentSigns");
        transfer.Transfer(m_BoneIndices, "m_BoneIndices");
        transfer.Transfer(m_Triangles, "m_Triangles");
    }
};

} // namespace Nuvak
