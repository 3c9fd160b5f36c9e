#include "Runtime/Meshes/CompressedMesh.h"

#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cstring>

namespace Nuvak {

namespace {

constexpr int kVertexBits = 20, kUVBits = 16, kDirectionBits = 8;
constexpr uint32_t kWholeWeight = 31;
constexpr size_t kMostBindPoses = 4096;

/// For types that are nothing but floats.
template <class T> void AppendFloats(std::vector<float>& floats, const std::vector<T>& values) {
    const auto* first = reinterpret_cast<const float*>(values.data());
    floats.insert(floats.end(), first, first + values.size() * sizeof(T) / sizeof(float));
}

template <class T> std::vector<T> FromFloats(std::span<const float> floats) {
    std::vector<T> values(floats.size_bytes() / sizeof(T));
    if (!values.empty()) std::memcpy(static_cast<void*>(values.data()), floats.data(), values.size() * sizeof(T));
    return values;
}

template <class T> constexpr size_t kSignCount = std::is_same_v<T, Vector4f> ? 2 : 1;

template <class T>
void PackDirections(const std::vector<T>& directions, PackedBitVectorFloat& packedXY, PackedBitVectorInt& packedSigns) {
    std::vector<float> xy;
    std::vector<uint32_t> signs;
    for (const T& direction : directions) {
        xy.insert(xy.end(), {direction.x, direction.y});
        signs.push_back(direction.z > 0);
        if constexpr (kSignCount<T> == 2) signs.push_back(direction.w > 0);
    }
    packedXY.PackFloats(xy, kDirectionBits);
    packedSigns.PackInts(signs);
}

template <class T> std::vector<T> UnpackDirections(const PackedBitVectorFloat& packedXY,
                                                   const PackedBitVectorInt& packedSigns, size_t count) {
    const std::vector<Vector2f> xy = FromFloats<Vector2f>(packedXY.UnpackFloats(2 * count));
    const std::vector<uint32_t> signs = packedSigns.UnpackInts(kSignCount<T> * count);
    if (signs.size() < kSignCount<T> * xy.size()) return {};

    std::vector<T> directions;
    auto sign = signs.begin();
    for (const auto [x, y] : xy) {
        const float zSquared = 1 - x * x - y * y;
        Vector3f direction = zSquared >= 0 ? Vector3f{x, y, std::sqrt(zSquared)} : NormalizeSafe(Vector3f{x, y, 0});
        if (!*sign++) direction.z = -direction.z;
        if constexpr (kSignCount<T> == 2)
            directions.push_back({direction.x, direction.y, direction.z, *sign++ ? 1.0f : -1.0f});
        else
            directions.push_back(direction);
    }
    return directions;
}

void PackSkin(const std::vector<BoneInfluence>& skin, PackedBitVectorInt& packedWeights,
              PackedBitVectorInt& packedBones) {
    std::vector<uint32_t> weights, bones;
    for (const auto& [weight, boneIndex] : skin) {
        int last = 3;
        while (last > 0 && weight[last] == 0) --last;
        uint32_t sum = 0;
        int slot = 0;
        for (; slot <= std::min(last, 2) && sum < kWholeWeight; ++slot) {
            sum += weights.emplace_back(weight[slot] > 0 ? std::min(weight[slot], 1.0f) * kWholeWeight : 0);
            bones.push_back(boneIndex[slot]);
        }
        if (sum >= kWholeWeight) continue;
        if (slot == 3)
            bones.push_back(boneIndex[3]); // has what is left
        else
            weights.back() += kWholeWeight - sum;
    }
    packedWeights.PackInts(weights);
    packedBones.PackInts(bones);
}

std::vector<BoneInfluence> UnpackSkin(const PackedBitVectorInt& packedWeights, const PackedBitVectorInt& packedBones,
                                      size_t count) {
    const std::vector<uint32_t> weights = packedWeights.UnpackInts(3 * count),
                                bones = packedBones.UnpackInts(4 * count);
    std::vector<BoneInfluence> skin;
    auto bone = bones.begin();
    for (auto weight = weights.begin(); weight != weights.end();) {
        BoneInfluence& influence = skin.emplace_back();
        for (uint32_t slot = 0, sum = 0; sum < kWholeWeight; ++slot) {
            if (bone == bones.end() || (slot < 3 && weight == weights.end())) return {};
            const uint32_t share = slot < 3 ? std::min(*weight++, kWholeWeight) : kWholeWeight - sum;
            influence.weight[slot] = static_cast<float>(share) / kWholeWeight;
            influence.boneIndex[slot] = static_cast<int>(*bone++);
            sum += share;
        }
    }
    return skin;
}

} // namespace

void CompressedMesh::Compress(const PackableArrays& arrays, std::span<const uint16_t> indices) {
    std::vector<float> vertices, uv;
    AppendFloats(vertices, arrays.vertices);
    AppendFloats(uv, arrays.uv);
    if (!arrays.uv.empty())
        AppendFloats(uv, arrays.uv1);
    else if (!arrays.uv1.empty())
        ReportMessage("Mesh compression doesn't work on Meshes wich only have a UV1 channel but no UV0 channel. UVs "
                      "will be dropped.");

    *this = {};
    m_Vertices.PackFloats(vertices, kVertexBits);
    m_Triangles.PackInts(std::vector<uint32_t>(indices.begin(), indices.end()));
    if (!uv.empty()) m_UV.PackFloats(uv, kUVBits, true);
    if (!arrays.normals.empty()) PackDirections(arrays.normals, m_Normals, m_NormalSigns);
    if (!arrays.tangents.empty()) PackDirections(arrays.tangents, m_Tangents, m_TangentSigns);
    PackSkin(arrays.skin, m_Weights, m_BoneIndices);
}

bool CompressedMesh::Decompress(PackableArrays& arrays, std::vector<Matrix4x4f>& bindPoses,
                                std::vector<uint8_t>& indexBytes, size_t indexSize) const {
    constexpr size_t kMostCorners = 3 * Mesh::kMaxVertexCount;
    const std::vector<uint32_t> indices = m_Triangles.UnpackInts(std::max(m_Triangles.m_Data.size() * 8, kMostCorners));
    indexBytes.resize(indices.size() * indexSize);
    for (size_t i = 0; i < indices.size(); ++i) std::memcpy(&indexBytes[i * indexSize], &indices[i], indexSize);

    arrays.vertices = FromFloats<Vector3f>(m_Vertices.UnpackFloats(kMostCorners));
    const size_t count = arrays.vertices.size();

    const std::vector<float> uv = m_UV.UnpackFloats(4 * count);
    const size_t firstSetSize = uv.size() == 4 * count ? 2 * count : uv.size();
    arrays.uv = FromFloats<Vector2f>(std::span(uv).first(firstSetSize));
    arrays.uv1 = FromFloats<Vector2f>(std::span(uv).subspan(firstSetSize));
    arrays.normals = UnpackDirections<Vector3f>(m_Normals, m_NormalSigns, count);
    arrays.tangents = UnpackDirections<Vector4f>(m_Tangents, m_TangentSigns, count);
    arrays.skin = UnpackSkin(m_Weights, m_BoneIndices, count);
    if (m_BindPoses.m_NumItems) bindPoses = FromFloats<Matrix4x4f>(m_BindPoses.UnpackFloats(16 * kMostBindPoses));

    const auto isLost = [](const auto& packed, const auto& array) { return packed.m_NumItems && array.empty(); };
    return !(isLost(m_Triangles, indices) || isLost(m_Vertices, arrays.vertices) || isLost(m_UV, arrays.uv) ||
             isLost(m_Normals, arrays.normals) || isLost(m_Tangents, arrays.tangents) ||
             isLost(m_Weights, arrays.skin) || isLost(m_BindPoses, bindPoses));
}

} // namespace Nuvak
