#include "Runtime/Meshes/CompressedMesh.h"

#include "Runtime/BaseClasses/TransferUtility.h"
#include "Tests/Damage.h"

#include <gmock/gmock.h>

#include <random>

using testing::Each;
using testing::ElementsAre;

namespace {

void FillAtRandom(Mesh& mesh, uint32_t count) {
    std::minstd_rand random(1);
    const auto number = [&] { return std::uniform_real_distribution<float>(-1, 1)(random); };
    PackableArrays arrays;
    std::vector<uint32_t> triangles;
    for (uint32_t i = 0; i < count; ++i) {
        const Vector3f normal = Normalize(Vector3f{number(), number(), i % 2 ? 1.0f : -1.0f});
        arrays.vertices.push_back(Vector3f{number(), number(), number()} * 50);
        arrays.normals.push_back(normal);
        arrays.tangents.push_back({normal.y, normal.x, -normal.z, i % 3 ? 1.0f : -1.0f});
        arrays.uv.push_back({number() * 2, number()});
        arrays.uv1.push_back({number(), number()});
        triangles.insert(triangles.end(), {i, (i + 1) % count, (i + 2) % count});
    }
    arrays.skin = {{{0.4f, 0.3f, 0.2f, 0.1f}, {4, 3, 2, 1}}, {{0.5f, 0.5f}, {1, 2}}, {{}, {3}}};
    arrays.skin.resize(count, {{1}, {2}});
    mesh.SetVertices(arrays.vertices);
    mesh.SetNormals(arrays.normals);
    mesh.SetTangents(arrays.tangents);
    mesh.SetUv(arrays.uv);
    mesh.SetUv1(arrays.uv1);
    mesh.SetBoneWeights(arrays.skin);
    mesh.SetTriangles(triangles);
    mesh.SetCompressed(true);
}

} // namespace

TEST(PackedBitVector, TakesTheBitsThatTheValuesNeed) {
    const std::pair<float, int> cases[] = {{0, 0}, {0.25f, 14}, {1, 16}, {4, 18}, {1e6f, 32}};
    for (const auto& [range, bits] : cases) {
        PackedBitVectorFloat packed;
        packed.PackFloats(std::array{3.0f, 3 + range}, 16, true);
        EXPECT_EQ(packed.m_BitSize, bits);
        EXPECT_THAT(packed.UnpackFloats(2), ElementsAre(3, 3 + range));
    }

    PackedBitVectorInt packed;
    packed.PackInts(std::array{1u, 31u, 2u});
    EXPECT_THAT(packed.m_Data, ElementsAre(0xE1, 0x0B));
    packed.PackInts(std::array{~0u, 5u});
    EXPECT_THAT(packed.UnpackInts(2), ElementsAre(~0u, 5u));
    packed.PackInts(std::array{0u, 0u});
    EXPECT_THAT(packed.UnpackInts(2), ElementsAre(0, 0));
    EXPECT_TRUE(packed.m_Data.empty());
}

TEST(CompressedMesh, ComesBackWithinItsPrecision) {
    Mesh mesh, copy;
    FillAtRandom(mesh, 500);
    ReadObjectFromBuffer(copy, WriteObjectToBuffer(mesh));

    ASSERT_EQ(copy.GetVertexCount(), 500);
    EXPECT_EQ(copy.GetTriangles(), mesh.GetTriangles());
    for (int i = 0; i < 500; ++i) {
        EXPECT_NEAR(copy.GetVertices()[i].y, mesh.GetVertices()[i].y, 105.0f / (1 << 20));
        EXPECT_NEAR(copy.GetUv()[i].x, mesh.GetUv()[i].x, 1.01f / (1 << 16));
        EXPECT_NEAR(copy.GetUv1()[i].y, mesh.GetUv1()[i].y, 1.01f / (1 << 16));
        EXPECT_LT(Distance(copy.GetNormals()[i], mesh.GetNormals()[i]), 0.015f);
        EXPECT_NEAR(copy.GetTangents()[i].z, mesh.GetTangents()[i].z, 0.015f);
        EXPECT_EQ(copy.GetTangents()[i].w, mesh.GetTangents()[i].w);
    }
    const std::vector<BoneInfluence>& skin = copy.GetBoneWeights();
    EXPECT_THAT(skin[0].weight, ElementsAre(12.0f / 31, 9.0f / 31, 6.0f / 31, 4.0f / 31));
    EXPECT_THAT(skin[0].boneIndex, ElementsAre(4, 3, 2, 1));
    EXPECT_THAT(skin[1].weight, ElementsAre(15.0f / 31, 16.0f / 31, 0, 0));
    EXPECT_THAT(skin[2].weight, ElementsAre(1, 0, 0, 0));
    EXPECT_THAT(skin[2].boneIndex, ElementsAre(3, 0, 0, 0));
}

TEST(CompressedMesh, DamagedDataKeepsThePromisesOfAMesh) {
    Mesh mesh;
    FillAtRandom(mesh, 6);
    const std::vector<std::byte> bytes = WriteObjectToBuffer(mesh);
    const SilentConsole silence;
    const NoHugeAllocations bound;
    for (int round = 0; round < 3000; ++round) {
        const std::string damaged = Damage({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        ReadObjectFromBuffer(mesh, std::as_bytes(std::span(damaged)));
        const auto count = static_cast<size_t>(mesh.GetVertexCount());
        ASSERT_THAT(mesh.GetTriangles(), Each(testing::Lt(count)));
        const std::array sizes = {mesh.GetNormals().size(), mesh.GetUv1().size(), mesh.GetBoneWeights().size()};
        ASSERT_THAT(sizes, Each(testing::AnyOf(0u, count)));
    }
}
