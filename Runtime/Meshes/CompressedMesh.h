// The place that a stored mesh keeps for a packed form of its arrays. Meshes are stored plain, so it is always empty.
#pragma once

#include "Runtime/Serialize/FieldKinds.h"

#include <cstdint>
#include <vector>

struct PackedBitVectorFloat {
    uint32_t m_NumItems = 0;
    float m_Range = 0, m_Start = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_NumItems, "m_NumItems");
        transfer.Transfer(m_Range, "m_Range");
        transfer.Transfer(m_Start, "m_Start");
        transfer.Transfer(m_Data, "m_Data");
        transfer.Transfer(m_BitSize, "m_BitSize");
        transfer.Align();
    }
};

struct PackedBitVectorInt {
    uint32_t m_NumItems = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_NumItems, "m_NumItems");
        transfer.Transfer(m_Data, "m_Data");
        transfer.Transfer(m_BitSize, "m_BitSize");
        transfer.Align();
    }
};

template <> constexpr std::string_view GetTypeName<PackedBitVectorFloat>() { return "PackedBitVector"; }
template <> constexpr std::string_view GetTypeName<PackedBitVectorInt>() { return "PackedBitVector"; }

struct CompressedMesh {
    PackedBitVectorFloat m_Vertices, m_UV, m_BindPoses, m_Normals, m_Tangents;
    PackedBitVectorInt m_Weights, m_NormalSigns, m_TangentSigns, m_BoneIndices, m_Triangles;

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
