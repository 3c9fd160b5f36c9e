#include "Runtime/Meshes/Mesh.h"

#include "Runtime/Meshes/MeshGeometry.h"
#include "Runtime/Meshes/MeshSkinning.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <memory>
#include <random>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const std::vector<Vector3f> kSquare = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};

/// Two submeshes on one square: a list and a strip.
std::unique_ptr<Mesh> MakeSquareInParts() {
    auto mesh = std::make_unique<Mesh>();
    mesh->SetVertices(kSquare);
    mesh->SetSubMeshCount(2);
    mesh->SetTriangles(std::vector<uint32_t>{0, 1, 2}, 0);
    mesh->SetTriangles(std::vector<uint32_t>{0, 1, 3, 2}, 1, true);
    return mesh;
}

std::vector<std::byte> Store(Mesh& mesh) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer transfer(bytes);
    mesh.VirtualTransfer(transfer);
    return bytes;
}

std::unique_ptr<Mesh> Load(const std::vector<std::byte>& bytes) {
    auto mesh = std::make_unique<Mesh>();
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    mesh->VirtualTransfer(transfer);
    return mesh;
}

} // namespace

TEST(Mesh, UnrollsStripsAndKeepsSubMeshesApart) {
    const auto mesh = MakeSquareInParts();
    EXPECT_THAT(mesh->GetTriangles(), ElementsAre(0, 1, 2, 0, 1, 3, 3, 1, 2));
    EXPECT_THAT(mesh->GetTriangleStrip(1), ElementsAre(0, 1, 3, 2));
    EXPECT_THAT(mesh->GetTriangleStrip(0), IsEmpty());
    EXPECT_EQ(mesh->GetSubMesh(1).range.triangleCount, 2);

    mesh->SetTriangles(std::vector<uint32_t>{0, 2, 3, 1, 2, 3}, 0);
    EXPECT_EQ(mesh->GetSubMesh(1).range.firstByte, 12);
    EXPECT_THAT(mesh->GetTriangleStrip(1), ElementsAre(0, 1, 3, 2));
    mesh->SetSubMeshCount(1);
    EXPECT_THAT(mesh->GetTriangles(), ElementsAre(0, 2, 3, 1, 2, 3));
}

TEST(Mesh, OptimizingMakesStripsOfLists) {
    const auto mesh = MakeSquareInParts();
    mesh->SetTriangles(std::vector<uint32_t>{0, 1, 2, 2, 1, 3}, 0);
    mesh->Optimize();
    EXPECT_THAT(mesh->GetTriangleStrip(0), ElementsAre(3, 2, 1, 0));
    EXPECT_THAT(mesh->GetTriangleStrip(1), ElementsAre(0, 1, 3, 2));
}

TEST(Mesh, FitsItsArraysToTheVertices) {
    const auto mesh = MakeSquareInParts();
    mesh->SetUv(std::vector<Vector2f>(4, {1, 1}));
    mesh->SetNormals(std::vector<Vector3f>(4, {0, 0, 1}));
    std::vector<Vector3f> vertices = kSquare;
    vertices.push_back({2, 2, 2});
    EXPECT_TRUE(mesh->SetVertices(vertices));
    EXPECT_EQ(mesh->GetUv().back(), (Vector2f{0, 0}));
    EXPECT_EQ(mesh->GetNormals().back(), (Vector3f{0, 0, 1}));
    EXPECT_EQ(mesh->GetBounds().GetMax(), (Vector3f{1, 1, 0})) << "only the first vertices set the bounds";
    mesh->RecalculateBounds();
    EXPECT_EQ(mesh->GetBounds().GetMax(), (Vector3f{2, 2, 2}));
}

TEST(Mesh, RefusesWhatDoesNotFit) {
    const ReportedMessages reported;
    const auto mesh = MakeSquareInParts();
    EXPECT_FALSE(mesh->SetVertices(std::vector<Vector3f>(3)));
    EXPECT_FALSE(mesh->SetVertices(std::vector<Vector3f>(65536)));
    EXPECT_FALSE(mesh->SetUv(std::vector<Vector2f>(3)));
    EXPECT_FALSE(mesh->SetTriangles(std::vector<uint32_t>{0, 1, 4}));
    EXPECT_FALSE(mesh->SetTriangles(std::vector<uint32_t>{0, 1}));
    EXPECT_FALSE(mesh->SetTriangles(std::vector<uint32_t>{0, 1, 2}, 2));
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("too small"), HasSubstr("too large"), HasSubstr("Mesh.uv is"),
                                               HasSubstr("out of bounds vertices"), HasSubstr("multiple of 3"),
                                               HasSubstr("Submesh index")));
    EXPECT_THAT(mesh->GetTriangles(), ElementsAre(0, 1, 2, 0, 1, 3, 3, 1, 2));
}

TEST(Mesh, ComesBackFromItsStoredForm) {
    const auto mesh = MakeSquareInParts();
    mesh->SetName("Square");
    mesh->RecalculateNormals();
    mesh->SetColors(std::vector<ColorRGBAf>(4, {1, 0.5f, 0, 1}));
    const auto copy = Load(Store(*mesh));
    EXPECT_EQ(Store(*copy), Store(*mesh));
    EXPECT_EQ(copy->GetTriangles(), mesh->GetTriangles());
    EXPECT_EQ(copy->GetColors().front(), (ColorRGBA32{255, 128, 0, 255}));
}

TEST(Mesh, DamagedDataKeepsIndicesInBounds) {
    auto mesh = MakeSquareInParts();
    mesh->SetBindPoses(std::vector<Matrix4x4f>(1));
    mesh->SetBoneWeights(std::vector<BoneInfluence>(4));
    const std::vector<std::byte> bytes = Store(*mesh);
    SetConsoleOutputStream(nullptr);
    std::minstd_rand random(1);
    for (int round = 0; round < 3000; ++round) {
        std::vector<std::byte> damaged = bytes;
        if (round % 4 == 0) damaged.resize(random() % damaged.size());
        for (int i = 0; i < 3 && !damaged.empty(); ++i) damaged[random() % damaged.size()] = std::byte(random());
        const auto loaded = Load(damaged);
        for (const uint32_t index : loaded->GetTriangles())
            ASSERT_LT(static_cast<int>(index), loaded->GetVertexCount());
        loaded->RecalculateNormals();
        loaded->RecalculateBounds();
    }
    SetConsoleOutputStream(stdout);
}

TEST(Mesh, StoredSubMeshesCannotShareTheirIndices) {
    std::vector<std::byte> bytes = Store(*MakeSquareInParts());
    // Behind the empty name, the size of an index and the count: the second submesh starts where the first does.
    constexpr size_t kSecond = 12 + 48;
    bytes[kSecond] = std::byte(0);
    bytes[kSecond + 4] = std::byte(7);
    const ReportedMessages reported;
    EXPECT_THAT(Load(bytes)->GetTriangles(), ElementsAre(0, 1, 2));
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("damaged data")));
}

TEST(Mesh, CollidesWithWhatIsLeftOfIt) {
    const auto mesh = MakeSquareInParts();
    mesh->SetSubMeshCount(1);
    EXPECT_TRUE(mesh->SetVertices(std::span(kSquare).first(3)));
    EXPECT_TRUE(mesh->GetPhysicsTriangleMesh());
}

TEST(MeshGeometry, NormalsPointAwayFromTheFront) {
    const std::vector<Vector3f> vertices = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {5, 5, 5}};
    EXPECT_THAT(CalculateVertexNormals(vertices, std::vector<uint32_t>{0, 1, 2}),
                ElementsAre(Vector3f{0, 0, 1}, Vector3f{0, 0, 1}, Vector3f{0, 0, 1}, Vector3f{0, 0, 0}));
}

TEST(MeshSkinning, VerticesFollowTheirBones) {
    const std::vector<Vector3f> source = {{1, 0, 0}, {0, 1, 0}};
    std::vector<Vector3f> moved(2);
    const std::vector<Matrix4x4f> bindPoses(2);
    const std::vector<Matrix4x4f> bones = {Matrix4x4f().SetTranslate({10, 0, 0}),
                                           Matrix4x4f().SetTranslate({0, 10, 0})};
    const std::vector<BoneInfluence> influences = {{{1, 0, 0, 0}, {0, 0, 0, 0}}, {{0.25f, 0.75f, 0, 0}, {0, 1, 0, 0}}};
    DeformSkinnedMesh({.rootMatrix = Matrix4x4f().SetTranslate({0, 0, 1}),
                       .bones = bones,
                       .bindPoses = bindPoses,
                       .influences = influences.data(),
                       .layout = {},
                       .source = source.data(),
                       .destination = moved.data(),
                       .vertexCount = 2});
    EXPECT_THAT(moved, ElementsAre(Vector3f{11, 0, 1}, Vector3f{2.5f, 8.5f, 1}));
    EXPECT_EQ(GetVertexBounds({}, moved.data(), 2).GetMax(), (Vector3f{11, 8.5f, 1}));
}
