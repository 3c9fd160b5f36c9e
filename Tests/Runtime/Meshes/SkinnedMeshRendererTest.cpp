#include "Runtime/Meshes/SkinnedMeshRenderer.h"

#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Utilities/JobScheduler.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

using testing::HasSubstr;

namespace {

/// Numbered arms, from x = -2 to 2 with the elbow in the middle, three to a row.
class SkinnedMeshRendererTest : public RenderFixture {
protected:
    void StartArms(int count, const std::string& fields) {
        std::string objects;
        for (int i = 0; i < count; ++i) {
            const std::string place = std::to_string(i % 3 * 5 - 5) + ", " + std::to_string(i / 3 * 4 - 4);
            objects += "\n  - Arm" + std::to_string(i) + ":\n      components: [Transform: {m_LocalPosition: [" +
                       place + ", 10]}, SkinnedMeshRenderer: {m_Mesh: Models/Arm, m_Bones: [., Elbow" +
                       std::to_string(i) + "], " + fields + "}]\n      children: [Elbow" + std::to_string(i) + "]";
        }
        StartLevel(objects + "\n--- # Models/Arm\nMesh: {m_Name: Arm}");

        for (Mesh* mesh : FindAllObjects<Mesh>())
            if (mesh->GetName() == "Arm") m_Mesh = mesh;
        const auto pointAt = [](float u, float v) { return Vector3f{u * 4 - 2, v - 0.5f, 0}; };
        CopySerializedData(*MakeGrid(32, 2, pointAt, [](const Vector3f&) { return -Vector3f::kForward; }), *m_Mesh);
        std::vector<BoneInfluence> skin;
        for (const Vector3f& vertex : m_Mesh->GetVertices()) {
            const float forearm = ClampToUnitRange(vertex.x / 2 + 0.5f);
            skin.push_back(
                {{std::max(forearm, 1 - forearm), std::min(forearm, 1 - forearm)}, {vertex.x > 0, vertex.x <= 0}});
        }
        m_Mesh->SetBoneWeights(skin);
        m_Mesh->SetBindPoses(std::vector<Matrix4x4f>(2));
        for (int i = 0; i < count; ++i) GetArm(i).SetMaterial(MakeMaterial(kFlat, kGreen));
    }

    static SkinnedMeshRenderer& GetArm(int i) { return Find<SkinnedMeshRenderer>("Arm" + std::to_string(i)); }
    static void Bend(int i, float degrees) {
        Find<Transform>("Elbow" + std::to_string(i)).SetLocalEulerAngles({0, 0, degrees});
    }

    Mesh* m_Mesh = nullptr;
};

} // namespace

TEST_F(SkinnedMeshRendererTest, BendsAlikeOnWorkersAndOnOneThread) {
    constexpr int kArms = 9;
    StartArms(kArms, "m_Quality: 4, m_UpdateWhenOffscreen: true");
    const auto getBoundsWith = [&](int workers) {
        JobScheduler jobs(workers);
        for (const float degrees : {-5, 12}) {
            for (int i = 0; i < kArms; ++i) Bend(i, degrees * static_cast<float>(i));
            SkinnedMeshRenderer::UpdateAllSkinning(jobs);
        }
        std::vector<AABB> bounds;
        for (int i = 0; i < kArms; ++i) bounds.push_back(GetArm(i).GetLocalAABB());
        return bounds;
    };
    EXPECT_EQ(getBoundsWith(3), getBoundsWith(0));
    RunFrames(2);
    ExpectPicture(ReadPicture(kWidth, kHeight), "Tests/Runtime/Meshes/BentArms.png");
}

TEST_F(SkinnedMeshRendererTest, CatchesUpWhenItComesIntoView) {
    for (const std::string quality : {"0", "1", "2", "3", "-7"}) {
        StartArms(1, "m_Quality: " + quality);
        Find<Transform>("Camera").SetPosition({0, 100, 0});
        RunFrames(2);
        Bend(0, 90);
        RunFrames();
        EXPECT_LT(Distance(GetArm(0).GetLocalAABB().extent, {2, 0.5f, 0}), 1e-4f);

        Find<Transform>("Camera").SetPosition({});
        RunFrames();
        EXPECT_THAT(GetPixelAt({-5, -2.3f, 10}), Shows(0x00FF00));
        EXPECT_THAT(GetPixelAt({-3.3f, -4, 10}), Shows(0));
    }
}

TEST_F(SkinnedMeshRendererTest, OutlivesItsBonesAndItsMesh) {
    StartArms(1, "m_UpdateWhenOffscreen: true");
    const ReportedMessages reported;
    Script::DestroyImmediate(FindGameObject("Elbow0"));
    RunFrames(2);
    EXPECT_THAT(GetPixelAt({-6.5f, -4, 10}), Shows(0x00FF00));
    EXPECT_THAT(reported.messages, testing::IsEmpty());

    for (const int bone : {2, -1}) {
        m_Mesh->SetBoneWeights(std::vector<BoneInfluence>(m_Mesh->GetVertexCount(), {{1}, {bone}}));
        RunFrames();
        EXPECT_EQ(GetArm(0).GetLocalAABB(), AABB{});
    }
    EXPECT_THAT(reported.messages, testing::Each(HasSubstr("Number of bind poses doesn't match")));
    EXPECT_FALSE(reported.messages.empty());

    Object::UnloadObject(m_Mesh);
    RunFrames(2);
    EXPECT_THAT(GetPixelAt({-6.5f, -4, 10}), Shows(0));
}
