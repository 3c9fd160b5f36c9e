#include "Runtime/Meshes/MeshCombiner.h"

#include "Runtime/Math/Angles.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"
#include "Tests/TestShapes.h"

#include <gmock/gmock.h>

#include <numeric>

using testing::ElementsAre;

namespace {

class MeshCombiner : public PlayerFixture {
protected:
    MeshCombiner() { StartPlayer("BuildSettings: {levels: [Levels/Empty]}\n--- # Levels/Empty\nobjects: []"); }

    /// Positions alone.
    static Mesh* MakeStrip(uint32_t length) {
        std::vector<uint32_t> indices(length);
        std::iota(indices.begin(), indices.end(), 0);
        Mesh* mesh = Mesh::Create();
        mesh->SetVertices(std::vector<Vector3f>(length));
        mesh->SetTriangles(indices, 0, true);
        return mesh;
    }
};

} // namespace

TEST_F(MeshCombiner, MovesVerticesAndFillsTheChannelsThatAnInputLacks) {
    const Matrix4x4f pose = Matrix4x4f().SetTRS({10, 0, 0}, EulerDegreesToQuaternion({0, 180, 0}), {2, 2, 2});
    const CombineInstance inputs[] = {{MakeStrip(4)}, {}, {MakeSquare(), 0, pose}};
    Mesh& output = *Mesh::Create();
    ASSERT_TRUE(CombineMeshes(inputs, output));
    EXPECT_THAT(output.GetTriangles(), ElementsAre(0, 1, 2, 2, 1, 3, 4, 6, 5, 5, 6, 7));
    EXPECT_EQ(output.GetCollisionTriangles(), output.GetTriangles());
    EXPECT_LT(Distance(output.GetVertices()[4], {12, -2, 0}), 1e-4f);
    EXPECT_EQ(output.GetNormals()[3], Vector3f::kUp);
    EXPECT_LT(Distance(output.GetNormals()[4], Vector3f::kForward), 1e-4f);
    EXPECT_TRUE(output.GetColors().empty());

    ASSERT_TRUE(CombineMeshes(inputs, output, false, false));
    ASSERT_EQ(output.GetSubMeshCount(), 2);
    EXPECT_THAT(output.GetSubMeshTriangles(1), ElementsAre(4, 6, 5, 5, 6, 7));
    EXPECT_EQ(output.GetVertices()[4], (Vector3f{-1, -1, 0}));
}

TEST_F(MeshCombiner, JoinsStripsWithoutTurningThemInsideOut) {
    Mesh& output = *Mesh::Create();
    CombineMeshes(std::vector<CombineInstance>{{MakeStrip(4)}, {MakeStrip(3)}}, output);
    EXPECT_THAT(output.GetTriangleStrip(0), ElementsAre(0, 1, 2, 3, 3, 4, 4, 5, 6));
    CombineMeshes(std::vector<CombineInstance>{{MakeStrip(3)}, {MakeStrip(4)}}, output);
    EXPECT_THAT(output.GetTriangleStrip(0), ElementsAre(0, 1, 2, 2, 3, 3, 3, 4, 5, 6));
}

TEST_F(MeshCombiner, CountsEachInputsBonesOnFromTheLast) {
    Mesh *skinned = MakeStrip(3), &output = *Mesh::Create();
    skinned->SetBoneWeights(std::vector<BoneInfluence>(3));
    skinned->SetBindPoses(std::vector<Matrix4x4f>(2));
    CombineMeshes(std::vector<CombineInstance>{{skinned}, {MakeStrip(3)}, {skinned}}, output);
    EXPECT_EQ(output.GetBindPoses().size(), 4u);
    EXPECT_EQ(output.GetBoneWeights()[3].boneIndex[0], 0);
    EXPECT_EQ(output.GetBoneWeights()[6].boneIndex[0], 2);
}

TEST_F(MeshCombiner, LeavesTheOutputAloneWhenItRefuses) {
    Mesh *output = MakeStrip(5), *large = MakeStrip(33'000);
    const std::pair<std::vector<CombineInstance>, std::string> cases[] = {
        {{{output}}, "Output mesh can't be the same as one of the input meshes!"},
        {{{MakeStrip(3), 1}}, "Submesh index out of range: 1!"},
        {{{MakeSquare()}, {MakeStrip(3), -1}}, "Submesh index out of range!"},
        {{{large}, {large}}, "Mesh.vertices is too large"}};
    for (const auto& [inputs, message] : cases) {
        const ReportedMessages reported;
        EXPECT_FALSE(CombineMeshes(inputs, *output));
        EXPECT_THAT(reported.messages, ElementsAre(testing::StartsWith(message)));
        EXPECT_EQ(output->GetVertexCount(), 5);
    }
}
